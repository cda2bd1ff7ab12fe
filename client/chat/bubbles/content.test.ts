import { expect, test } from 'vitest'
import type { Message } from '#im/sdk/types.ts'
import { language } from '#ui/language.ts'
import { contentOf } from './content.ts'

const message = (fields: object) => ({ messageType: 100, text: '', ...fields }) as Message

test.each([
  [
    { messageType: 0, text: 'hi', serverExtension: 'no json' },
    { kind: 'text', text: 'hi', mentions: {} },
  ],
  [
    { messageType: 0, text: undefined, serverExtension: '{"yxAitMsg":{"ann":null}}' },
    { kind: 'text', text: '', mentions: {} },
  ],
  [{ messageType: 0, localExtension: '{"message/isRevokedMsg":true}' }, { kind: 'revoked' }],
  [
    { messageType: 1, attachment: { url: 'javascript:alert(1)', width: 'wide' } },
    { kind: 'image', file: expect.objectContaining({ url: '', width: 0 }) },
  ],
  [
    { messageType: 2, attachment: undefined },
    { kind: 'audio', file: expect.objectContaining({ url: '', duration: 0 }) },
  ],
  [{ messageType: 55 }, { kind: 'unsupported' }],
  [{ attachment: { type: 102, data: { title: 'T' } } }, { kind: 'titled', title: 'T', body: '' }],
  [{ attachment: { type: 102, data: 'odd' } }, { kind: 'label', text: '[不认识的消息类型]' }],
  [{ attachment: { type: { deep: [] } } }, { kind: 'label', text: '[不认识的消息类型]' }],
  [{ attachment: { type: 101 } }, { kind: 'label', text: '[聊天记录]' }],
  [{ attachment: { type: 'chatSpirit' } }, { kind: 'nothing' }],
  [{ attachment: { type: 'system_notification', title: 5, body: 'B' } }, { kind: 'notice', title: '', body: 'B', time: '' }],
  [{ attachment: { type: 'contact_card', data: { name: 'Ann' } } }, { kind: 'label', text: '[电子名片] Ann' }],
  [{ text: '[1, 2]' }, { kind: 'label', text: '[1, 2]' }],
  [{}, { kind: 'label', text: '[非文本消息]' }],
])('%j', (fields, content) => {
  language.choose('zh')
  expect(contentOf(message(fields))).toEqual(content)
})
