import { CallType } from '../calls.ts'
import { tagsToCharacters } from '../emoji.ts'
import { readRecord } from '../lenient.ts'
import { MERGED_HISTORY } from '../merged-histories.ts'
import type { Text } from '../text.ts'
import { MessageType, type SentMessage } from './records.ts'

/** What stands for a message that is no text, in lists and notifications. */
export const kindTexts = {
  tip: ['[提醒消息]', '[Tip]'],
  audio: ['[语音]', '[Audio]'],
  image: ['[图片]', '[Image]'],
  video: ['[视频]', '[Video]'],
  notification: ['[通知消息]', '[Notification]'],
  file: ['[文件]', '[File]'],
  location: ['[位置]', '[Location]'],
} as const satisfies Record<string, Text>

/** For the record that a call leaves. */
export const callTexts = { voice: ['[语音通话]', '[Voice Call]'], video: ['[视频通话]', '[Video Call]'] } as const satisfies Record<string, Text>

export const mergedHistoryText: Text = ['[聊天记录]', '[Chat History]']

/** For who wants others to read no more than this. */
export const newMessageText: Text = ['你收到一条新消息', 'You have a new message']

/** The first line of a chat between new friends. */
export const friendsNowText: Text = ['你们已经是好友了，现在可以开始聊天了', 'You are friends now, say hello']

/** `undefined` for texts, and for what says itself what it is. */
export function kindOf(messageType: MessageType): keyof typeof kindTexts | undefined {
  return (Object.keys(kindTexts) as (keyof typeof kindTexts)[]).find(kind => MessageType[kind] === messageType)
}

/** A message in one line, where the app itself does not say it. */
export function summaryOf({ messageType, text, attachment }: Pick<SentMessage, 'messageType' | 'text' | 'attachment'>): Text {
  const kind = kindOf(messageType)
  if (kind) return kindTexts[kind]
  const { type } = readRecord(attachment)
  if (messageType === MessageType.call) return type === CallType.video ? callTexts.video : callTexts.voice
  if (type === MERGED_HISTORY) return mergedHistoryText
  // Whatever has a title begins with it.
  const [title = ''] = text.split('\n')
  const said = tagsToCharacters(messageType === MessageType.text ? text : messageType === MessageType.custom ? title : '')
  return said ? [said, said] : newMessageText
}
