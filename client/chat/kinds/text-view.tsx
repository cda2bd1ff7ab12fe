import { useMemo } from 'react'
import { AnswerView } from '#client/chat/ai/answer-view.tsx'
import { readMentions } from '#client/chat/rich-text/mentions.ts'
import { RichText } from '#client/chat/rich-text.tsx'
import { openUser } from '#client/contacts/user-page/pages.ts'
import { isAiReply } from '#common/ai.ts'
import { readExtension } from '#im/sdk/message-extension.ts'
import { localizedTextOf } from './announcement.ts'
import type { ViewProps } from './kind.ts'

export function TextView(props: ViewProps) {
  return isAiReply(props.message) ? <AnswerView message={props.message} /> : <SaidText {...props} text={localizedTextOf(props.message)} />
}

/** Shows the text of a message, or a part of it, with its mentions. */
export function SaidText({ message, chat, text }: ViewProps & { text: string }) {
  const mentions = useMemo(() => readMentions(readExtension(message).yxAitMsg), [message])
  const open = (accountId: string) => {
    if (chat?.session.mayOpenUser(accountId) ?? true) openUser(accountId)
  }
  return <RichText text={text} mentions={mentions} onMention={open} />
}
