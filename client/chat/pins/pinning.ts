import { attempt } from '#im/attempt.ts'
import { im } from '#im/sdk/im.ts'
import { refOf } from '#im/sdk/messages.ts'
import type { Message } from '#im/sdk/types.ts'
import { texts } from '#ui/language.ts'

const t = texts({ failed: ['操作没成功', 'That did not work'] })

/** Pins a message for everybody in the chat. */
export async function pin(message: Message): Promise<void> {
  await attempt(() => im.call('pinMessage', { message: refOf(message) }), t.failed)
}

export async function unpin(message: Message): Promise<void> {
  await attempt(() => im.call('unpinMessage', { message: refOf(message) }), t.failed)
}
