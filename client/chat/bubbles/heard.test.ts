import { expect, test } from 'vitest'
import { MessageType } from '#common/im/records.ts'
import type { Message } from '#im/sdk/types.ts'
import { nextUnheard } from './heard.ts'

const { audio, text } = MessageType
const voice = (messageClientId: string, fields: Partial<Message> = {}) =>
  ({ messageClientId, messageType: audio, isSelf: false, ...fields }) as Message

test('after a voice message, the next newer one that was never played follows', () => {
  const newestFirst = [
    voice('6'),
    voice('5'),
    voice('revoked', { revokeAccountId: 'ann' }),
    voice('4', { localExtension: '{"message/heard":true}' }),
    voice('mine', { isSelf: true }),
    voice('words', { messageType: text }),
    voice('3'),
    voice('2'),
  ]
  const after = (id: string) => nextUnheard(newestFirst, voice(id))?.messageClientId
  expect(['2', '3', '5', '6', 'not listed'].map(after)).toEqual(['3', '5', '6', undefined, undefined])
})
