import { useMemo } from 'react'
import { AnswerView } from '#client/chat/ai/answer-view.tsx'
import { readMentions } from '#client/chat/rich-text/mentions.ts'
import { RichText } from '#client/chat/rich-text/rich-text.tsx'
import { openUser } from '#client/contacts/user-page/pages.ts'
import { isAiReply } from '#common/ai.ts'
import { readText } from '#common/lenient.ts'
import { readExtension } from '#im/sdk/message-extension.ts'
import type { ViewProps } from './kind.ts'

export function TextView(props: ViewProps) {
  return isAiReply(props.message) ? <AnswerView message={props.message} /> : <SaidText {...props} />
}

function SaidText({ message, chat }: ViewProps) {
  const mentions = useMemo(() => readMentions(readExtension(message).yxAitMsg), [message])
  const open = (accountId: string) => {
    if (chat?.session.mayMeet(accountId) ?? true) openUser(accountId)
  }
  return <RichText text={readText(message.text)} mentions={mentions} onMention={open} />
}
