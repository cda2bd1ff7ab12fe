import { isInTheMiddle } from '#client/chat/bubbles/groups.ts'
import { isRevoked } from '#client/chat/messages/revoked.ts'
import { titledTextOf } from '#client/chat/messages/titled-text.ts'
import { ImCode } from '#common/im/codes.ts'
import { MessageType } from '#common/im/records.ts'
import { type Message, SendingState } from '#im/sdk/types.ts'

export type MenuItem = 'copyMessage' | 'replyMessage' | 'deleteMessage' | 'multiSelect' | 'revokeMessage'

/** What can be done with a message as it stands now. */
export function buildMessageMenuItems(message: Message): MenuItem[] {
  const { messageType, sendingState, errorCode, isSelf } = message
  const isCall = messageType === MessageType.call || messageType === MessageType.oldCall
  const isSettled = sendingState !== SendingState.sending && sendingState !== SendingState.failed
  const stands = isSettled && errorCode !== ImCode.contentFilter && !isCall && !isInTheMiddle(message) && !isRevoked(message)
  const items: [MenuItem, boolean][] = [
    ['copyMessage', Boolean(copyableText(message))],
    ['replyMessage', stands],
    ['deleteMessage', true],
    ['multiSelect', errorCode !== ImCode.contentFilter],
    ['revokeMessage', stands && isSelf],
  ]
  return items.filter(([, isOffered]) => isOffered).map(([item]) => item)
}

/** The text of a message, or the body of a titled one. */
export function copyableText(message: Message): string {
  if (isRevoked(message)) return ''
  const titled = titledTextOf(message)
  return message.messageType === MessageType.text ? message.text : titled?.body || titled?.title || ''
}
