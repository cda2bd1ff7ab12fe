import { ChevronRight, X } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { type ReactNode, useState } from 'react'
import { IconButton } from './button.tsx'
import { texts } from './language.ts'
import css from './rows.module.css'
import { Tick } from './tick.tsx'

const t = texts({ clear: ['清除', 'Clear'] })

interface GroupProps {
  /** A small heading. Text in a `span`, such as a count, is aligned to its end. */
  title?: ReactNode
  children: ReactNode
}

/** A white card with rows. `coloured`: blue icons, for rows that open a feature. Otherwise, icons are grey, as in settings. */
export function RowGroup({ title, coloured, children }: GroupProps & { coloured?: boolean }) {
  return (
    <section className={css.group} data-coloured={coloured || undefined}>
      {title && <h2>{title}</h2>}
      <div className={css.card}>{children}</div>
    </section>
  )
}

/** A white card with any content. */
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
  /** Right of the title: a badge, or a value that always stays on one line. */
  end?: ReactNode
  /** Makes the row a button, with an arrow at its end. */
  onTap?: () => void
  arrow?: boolean
  /** Adds a button that removes the chosen value. */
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
  /**
   * Called with the new value. If it returns a promise, the switch shows the new value until the promise settles. Then it shows
   * `on` again, so a failed change is undone.
   */
  onChange: (on: boolean) => unknown
}

/** A row with a switch. A tap anywhere on the row changes it. */
export const SwitchRow = observer(function SwitchRow({ on, disabled, onChange, ...content }: SwitchRowProps) {
  const [pendingValue, setPendingValue] = useState<boolean>()
  const change = async () => {
    if (pendingValue !== undefined) return
    setPendingValue(!on)
    try {
      await onChange(!on)
    } finally {
      setPendingValue(undefined)
    }
  }
  return (
    <button type="button" role="switch" aria-checked={pendingValue ?? on} className={css.row} disabled={disabled} onClick={() => void change()}>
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

/** An option in a group, of which one is chosen. */
export function ChoiceRow({ chosen, disabled, onTap, start, title, detail }: ChoiceRowProps) {
  return (
    // biome-ignore lint/a11y/useSemanticElements: a native radio button cannot hold a row
    <button type="button" role="radio" aria-checked={chosen} className={css.row} disabled={disabled} onClick={onTap}>
      <Tick on={chosen} />
      <Content start={start} title={title} detail={detail} />
    </button>
  )
}

/** A row with a centred label that performs an action, such as signing out. */
export function ActionRow({ danger, onTap, children }: { danger?: boolean; onTap: () => void; children: ReactNode }) {
  return (
    <button type="button" className={css.row} data-danger={danger || undefined} onClick={onTap}>
      <span className={`${css.main} ${css.action}`}>{children}</span>
    </button>
  )
}
