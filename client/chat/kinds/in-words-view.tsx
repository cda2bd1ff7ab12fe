import { observer } from 'mobx-react-lite'
import { RichText } from '#client/chat/rich-text.tsx'
import type { ViewProps } from './kind.ts'
import { lineOf } from './kinds.ts'

export const InWordsView = observer(function InWordsView({ message }: ViewProps) {
  return <RichText text={lineOf(message)} />
})
