import { observer } from 'mobx-react-lite'
import { useState } from 'react'
import { openOverlay } from '#ui/navigation.tsx'
import { Wheel, Wheels } from '#ui/wheel.tsx'
import { WheelSheet } from '#ui/wheel-sheet.tsx'
import { type Day, dayOf, firstYear, lastDay, lastMonth, readBirthday, toValidDay, writeBirthday } from './birthday.ts'
import { t } from './profile-texts.ts'

export function chooseBirthday(current: string): Promise<string | undefined> {
  return openOverlay<string>('sheet', <BirthdaySheet current={current} />)
}

const BirthdaySheet = observer(function BirthdaySheet({ current }: { current: string }) {
  const [today] = useState(() => dayOf(new Date()))
  const [chosen, setChosen] = useState(() => readBirthday(current, today))
  const turn = (change: Partial<Day>) => setChosen(before => toValidDay({ ...before, ...change }, today))
  const { year, month, day } = chosen
  return (
    <WheelSheet title={t.birthday} ok={t.ok} answer={writeBirthday(chosen)}>
      <Wheels>
        <Wheel label={t.year} from={firstYear} to={today.year} value={year} onChange={year => turn({ year })} />
        <Wheel label={t.month} from={1} to={lastMonth(chosen, today)} value={month} onChange={month => turn({ month })} />
        <Wheel label={t.day} from={1} to={lastDay(chosen, today)} value={day} onChange={day => turn({ day })} />
      </Wheels>
    </WheelSheet>
  )
})
