import { ChevronDown } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { useLayoutEffect, useRef, useState } from 'react'
import { VList, type VListHandle } from 'virtua'
import { Button } from '#ui/button.tsx'
import { Chip, Chips } from '#ui/chip.tsx'
import { language } from '#ui/language.ts'
import { openOverlay, usePage } from '#ui/navigation.tsx'
import { Page } from '#ui/page.tsx'
import { Wheel, Wheels } from '#ui/wheel.tsx'
import { WheelSheet } from '#ui/wheel-sheet.tsx'
import { cellsOf, type DayRange, dayOf, firstYear, lastDays, type Month, monthOf, monthsUntil } from './calendar.ts'
import css from './days.module.css'
import { t } from './history-texts.ts'

const weekdays = { zh: [...'日一二三四五六'], en: ['Su', 'Mo', 'Tu', 'We', 'Th', 'Fr', 'Sa'] }

/** Lets the user choose a day, or the last week or month. */
export default observer(function DaysPage() {
  const page = usePage<DayRange>()
  const [now] = useState(() => new Date())
  const [months] = useState(() => monthsUntil(now))
  const [days, setDays] = useState(() => dayOf(now))
  const [shown, setShown] = useState(months.length - 1)
  const list = useRef<VListHandle>(null)
  const month = months[shown] ?? monthOf(now)
  const recent = [
    { label: t.today, days: lastDays(1, now) },
    { label: t.week, days: lastDays(7, now) },
    { label: t.month, days: lastDays(30, now) },
  ]
  useLayoutEffect(() => void list.current?.scrollToIndex(months.length - 1, { align: 'end' }), [months])
  const turnTo = async () => {
    const chosen = await openOverlay<Month>('sheet', <MonthSheet month={month} last={monthOf(now)} />)
    if (chosen) list.current?.scrollToIndex((chosen.year - firstYear) * 12 + chosen.month - 1)
  }
  return (
    <Page
      title={t.byDate}
      background="white"
      fixed
      actions={
        <Button look="plain" onTap={() => page.close(days)}>
          {t.done}
        </Button>
      }
    >
      <div className={css.recent}>
        <Chips>
          {recent.map(({ label, days: offered }) => (
            <Chip key={label} on={offered.from === days.from && offered.to === days.to} onTap={() => setDays(offered)}>
              {label}
            </Chip>
          ))}
        </Chips>
      </div>
      <button type="button" className={css.month} onClick={() => void turnTo()}>
        {t.monthOfYear(month.year, month.month)}
        <ChevronDown />
      </button>
      <div className={css.week} aria-hidden="true">
        {weekdays[language.current].map(day => (
          <span key={day}>{day}</span>
        ))}
      </div>
      <VList ref={list} onScroll={offset => setShown(list.current?.findItemIndex(offset) ?? 0)}>
        {months.map(month => (
          <MonthView key={`${month.year} ${month.month}`} month={month} now={now} days={days} onChoose={date => setDays(dayOf(date))} />
        ))}
      </VList>
    </Page>
  )
})

interface MonthViewProps {
  month: Month
  now: Date
  days: DayRange
  onChoose: (date: Date) => void
}

const MonthView = observer(function MonthView({ month: { year, month }, now, days, onChoose }: MonthViewProps) {
  return (
    <section className={css.days}>
      <h2>{month === 1 ? t.monthOfYear(year, month) : t.monthAlone(month)}</h2>
      {cellsOf({ year, month }).map((date, place) => {
        if (!date || date > now) return <span key={place} />
        const isToday = date.toDateString() === now.toDateString()
        return (
          <button key={place} type="button" aria-pressed={date.getTime() >= days.from && date.getTime() <= days.to} onClick={() => onChoose(date)}>
            {date.getDate()}
            {isToday && <small>{t.today}</small>}
          </button>
        )
      })}
    </section>
  )
})

const MonthSheet = observer(function MonthSheet({ month, last }: { month: Month; last: Month }) {
  const [chosen, setChosen] = useState(month)
  const lastMonth = chosen.year === last.year ? last.month : 12
  return (
    <WheelSheet title={t.chooseDate} ok={t.done} answer={chosen}>
      <Wheels>
        <Wheel
          label={t.yearWheel}
          from={firstYear}
          to={last.year}
          value={chosen.year}
          onChange={year => setChosen(({ month }) => ({ year, month: year === last.year ? Math.min(month, last.month) : month }))}
        />
        <Wheel label={t.monthWheel} from={1} to={lastMonth} value={chosen.month} onChange={month => setChosen(({ year }) => ({ year, month }))} />
      </Wheels>
    </WheelSheet>
  )
})
