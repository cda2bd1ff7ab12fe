import { expect, test } from 'vitest'
import type { Attachment, MessageType } from '#common/im/records.ts'
import { language } from '#ui/language.ts'
import { messageSummary } from './summary.ts'

const custom = (attachment: unknown, text = '') => [100, text, attachment] as const

test.each([
  [[0, 'hi [大笑]', undefined], 'hi 😀'],
  [[0, '', undefined], ''],
  [[1, '', {}], '[图片]'],
  [[12, 'avCallMessage', { type: 2 }], '[视频通话]'],
  [[7, '', { type: 1 }], '[语音通话]'],
  [[12, '', { type: 9 }], '[当前版本暂不支持该消息体]'],
  [[99, '', undefined], '[当前版本暂不支持该消息体]'],
  [custom({ type: 101, data: {} }), '[聊天记录]'],
  [custom({ type: 102, data: { title: 'Title', body: 'Body' } }), 'Title'],
  [custom({ type: 102, data: { title: { odd: true } } }, 'text'), 'text'],
  [custom({ type: 'card', root: { children: [{ type: 'image' }, { type: 'text', text: 'Hi' }] } }), '[卡片内容] Hi'],
  [custom({ type: 'card', root: { children: [null, 3] } }), '[卡片]'],
  [custom({ type: 'circle_share', data: { author: 'Ann', content: ' Sea ' } }), '[社区] Ann：Sea'],
  [custom({ type: 'circle_share', data: null }), '[社区帖子]'],
  [custom({ raw: '{"type":"contact_card","data":{"name":"Ann"}}' }), '[电子名片] Ann'],
  [custom({ type: 'system_notification', card: { data: { title: 'Won' } } }), '[系统消息] Won'],
  [custom({ type: { not: 'a text' } }), '[当前版本暂不支持该消息体]'],
  [custom(undefined, 'only a text'), 'only a text'],
] as const)('%j reads %s', ([messageType, text, attachment], line) => {
  language.choose('zh')
  expect(messageSummary({ messageType: messageType as MessageType, text, attachment: attachment as Attachment })).toBe(line)
})
