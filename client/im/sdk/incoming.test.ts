import { expect, test } from 'vitest'
import { AiStream } from '#common/ai.ts'
import { MessageType, type SentMessage } from '#common/im/records.ts'
import { takeIn } from './incoming.ts'
import { MemoryDatabase } from './store/memory-database.ts'

test('late word of a growing answer does not undo its end', async () => {
  const database = new MemoryDatabase()
  const answer = (text: string, aiStreamStatus: -1 | 1 | 4): SentMessage => ({
    messageClientId: 'c',
    messageServerId: '7',
    conversationType: 1,
    senderId: 'ai-tovi',
    receiverId: 'me',
    createTime: 5,
    messageType: MessageType.text,
    text,
    aiConfig: { accountId: 'ai-tovi', aiStatus: 2, aiStreamStatus },
  })
  const told: string[] = []
  const take = async (event: 'onReceiveMessages' | 'onMessageModified', message: SentMessage) => {
    const data = event === 'onReceiveMessages' ? { messages: [message], unreadCount: 0 } : { message }
    for (const one of await takeIn(database, 'me', { event, data })) if (one.event === 'onMessageModified') told.push(one.data.message.text)
  }
  await take('onReceiveMessages', answer('', AiStream.placeholder))
  await take('onMessageModified', answer('It', AiStream.streaming))
  await take('onMessageModified', answer('It rains', AiStream.generated))
  await take('onMessageModified', answer('It ra', AiStream.streaming))
  expect(told).toEqual(['It', 'It rains'])
  expect((await database.all('messages')).map(({ message }) => message.text)).toEqual(['It rains'])
})
