import type { ViewProps } from './kind.ts'
import css from './kinds.module.css'
import { SaidText } from './text-view.tsx'
import { titledTextOf } from './titled-text.ts'

export function TitledTextView(props: ViewProps) {
  const { title, body } = titledTextOf(props.message) ?? {}
  return (
    <>
      <strong className={css.title}>{title}</strong>
      {body && <SaidText {...props} text={body} />}
    </>
  )
}
