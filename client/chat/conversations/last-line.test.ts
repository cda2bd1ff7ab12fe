import { expect, test } from 'vitest'
import { friendsNowText } from '#common/im/message-texts.ts'
import { MessageType, P2P, type SentMessage, TEAM } from '#common/im/records.ts'
import { people } from '#im/people/people.ts'
import { language } from '#ui/language.ts'
import { lastLineOf } from './last-line.ts'

test.each<[Partial<SentMessage>, string]>([
  [{ conversationType: TEAM, senderId: 'ben', text: '八点见' }, '小本：八点见'],
  [{ conversationType: TEAM, senderId: 'stranger', text: '八点见' }, '八点见'],
  [{ conversationType: TEAM, senderId: 'ben', messageType: MessageType.notification }, '[通知消息]'],
  [{ conversationType: P2P, senderId: 'ben', text: '八点见' }, '八点见'],
  [{ conversationType: P2P, senderId: 'ben', messageType: MessageType.tip, text: friendsNowText[0] }, friendsNowText[0]],
])('the list of chats shows the message %j as "%s"', (fields, line) => {
  language.choose('zh')
  people.friends.set('ben', { alias: '小本' } as never)
  expect(lastLineOf({ messageType: MessageType.text, text: '', ...fields } as SentMessage)).toBe(line)
})
