import { RichText } from '#client/chat/rich-text/rich-text.tsx'
import type { ViewProps } from './kind.ts'
import css from './kinds.module.css'
import { titledTextOf } from './titled-text.ts'

export function TitledTextView({ message }: ViewProps) {
  const { title, body } = titledTextOf(message) ?? {}
  return (
    <>
      <strong className={css.title}>{title}</strong>
      {body && <RichText text={body} />}
    </>
  )
}
