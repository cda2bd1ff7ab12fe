import { useMemo } from 'react'
import { readMentions } from '#client/chat/rich-text/mentions.ts'
import { RichText } from '#client/chat/rich-text/rich-text.tsx'
import { readJsonRecord, readText } from '#common/lenient.ts'
import type { ViewProps } from './kind.ts'

export function TextView({ message }: ViewProps) {
  const mentions = useMemo(() => readMentions(readJsonRecord(message.serverExtension).yxAitMsg), [message])
  return <RichText text={readText(message.text)} mentions={mentions} />
}
