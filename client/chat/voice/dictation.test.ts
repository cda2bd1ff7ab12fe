import { expect, test, vi } from 'vitest'
import { voiceToText } from '#client/chat/ai/voice-to-text.ts'
import { ReplyCode } from '#common/reply.ts'
import { Microphone } from '#platform/microphone.ts'
import { Dictation } from './dictation.ts'

vi.mock('#client/chat/ai/voice-to-text.ts', () => ({ ensureVipForSpeech: () => true, voiceToText: vi.fn() }))

test.each([
  ['is added to the draft', false, ['Hello']],
  ['is not written into a chat that was left meanwhile', true, []],
])('dictated text %s', async (_, isLeft, expected) => {
  const recorder = { ms: 0, stop: async () => ({ sound: new Blob(), ms: 2000 }) }
  vi.spyOn(Microphone, 'open').mockResolvedValue({ isOpen: true, level: () => 0, close: () => {}, record: async () => recorder } as never)
  const written: string[] = []
  const dictation = new Dictation(text => written.push(text))
  vi.mocked(voiceToText).mockImplementation(async () => {
    if (isLeft) dictation.close()
    return { code: ReplyCode.ok, data: 'Hello' }
  })
  await dictation.tap()
  await dictation.tap()
  expect(written).toEqual(expected)
})
