import { ChevronRight, X } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { type ReactNode, useState } from 'react'
import { IconButton } from './button.tsx'
import { texts } from './language.ts'
import css from './rows.module.css'
import { Tick } from './tick.tsx'

const t = texts({ clear: ['清除', 'Clear'] })

interface GroupProps {
  /** A small heading; what stands in a `span` there, such as a count, goes to its end. */
  title?: ReactNode
  children: ReactNode
}

/** A white card of rows. Icons are quiet in settings, and `coloured` where each row leads to a feature. */
export function RowGroup({ title, coloured, children }: GroupProps & { coloured?: boolean }) {
  return (
    <section className={css.group} data-coloured={coloured || undefined}>
      {title && <h2>{title}</h2>}
      <div className={css.card}>{children}</div>
    </section>
  )
}

/** A white card of anything else. */
export function Card({ title, children }: GroupProps) {
  return (
    <RowGroup title={title}>
      <div className={css.inside}>{children}</div>
    </RowGroup>
  )
}

interface RowProps {
  /** An icon or an avatar. */
  start?: ReactNode
  title: ReactNode
  detail?: ReactNode
  /** Right of the title: a value, which stays on one line whatever its length, or a badge. */
  end?: ReactNode
  /** A row that opens something shows an arrow. */
  onTap?: () => void
  arrow?: boolean
  /** Takes back what was chosen here. */
  onClear?: () => void
}

export function Row({ start, title, detail, end, onTap, arrow = Boolean(onTap), onClear }: RowProps) {
  const content = (
    <Content start={start} title={title} detail={detail}>
      {(end || arrow) && (
        <span className={css.tail}>
          {end && <span className={typeof end === 'string' ? css.value : css.end}>{end}</span>}
          {arrow && <ChevronRight className={css.arrow} />}
        </span>
      )}
    </Content>
  )
  if (!onTap) return <div className={css.row}>{content}</div>
  const row = (
    <button type="button" className={css.row} onClick={onTap}>
      {content}
    </button>
  )
  if (!onClear) return row
  return (
    <div className={css.chosen}>
      {row}
      <IconButton label={t.clear} onTap={onClear}>
        <X />
      </IconButton>
    </div>
  )
}

function Content({ start, title, detail, children }: Pick<RowProps, 'start' | 'title' | 'detail'> & { children?: ReactNode }) {
  return (
    <>
      {start && <span className={css.start}>{start}</span>}
      <span className={css.main}>
        <span className={css.texts}>
          <span className={css.title}>{title}</span>
          {detail && <span className={css.detail}>{detail}</span>}
        </span>
        {children}
      </span>
    </>
  )
}

interface SwitchRowProps extends Pick<RowProps, 'start' | 'title' | 'detail'> {
  on: boolean
  disabled?: boolean
  /** Until this has ended, the switch shows what was asked for; then `on` counts again, so a refusal takes it back. */
  onChange: (on: boolean) => unknown
}

/** One yes or no, changed at once by a tap anywhere on the row. */
export const SwitchRow = observer(function SwitchRow({ on, disabled, onChange, ...content }: SwitchRowProps) {
  const [asked, setAsked] = useState<boolean>()
  const change = async () => {
    if (asked !== undefined) return
    setAsked(!on)
    try {
      await onChange(!on)
    } finally {
      setAsked(undefined)
    }
  }
  return (
    <button type="button" role="switch" aria-checked={asked ?? on} className={css.row} disabled={disabled} onClick={() => void change()}>
      <Content {...content}>
        <i className={css.switch} />
      </Content>
    </button>
  )
})

interface ChoiceRowProps extends Pick<RowProps, 'start' | 'title' | 'detail'> {
  chosen: boolean
  disabled?: boolean
  onTap?: () => void
}

/** One answer of several, of which one holds. */
export function ChoiceRow({ chosen, disabled, onTap, start, title, detail }: ChoiceRowProps) {
  return (
    // biome-ignore lint/a11y/useSemanticElements: a native one cannot hold a row
    <button type="button" role="radio" aria-checked={chosen} className={css.row} disabled={disabled} onClick={onTap}>
      <Tick on={chosen} />
      <Content start={start} title={title} detail={detail} />
    </button>
  )
}

/** Does something by itself, such as signing out. */
export function ActionRow({ danger, onTap, children }: { danger?: boolean; onTap: () => void; children: ReactNode }) {
  return (
    <button type="button" className={css.row} data-danger={danger || undefined} onClick={onTap}>
      <span className={`${css.main} ${css.action}`}>{children}</span>
    </button>
  )
}
