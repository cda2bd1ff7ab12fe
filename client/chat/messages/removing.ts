import { attempt } from '#im/attempt.ts'
import { imTexts } from '#im/failure-text.ts'
import { im } from '#im/sdk/im.ts'
import type { Im, Message } from '#im/sdk/types.ts'
import { confirm } from '#ui/dialogs.tsx'
import { texts } from '#ui/language.ts'

const t = texts({
  question: ['删除此消息？', 'Delete this message?'],
  remove: ['删除', 'delete'],
})

/** Returns true if the messages were deleted. */
export async function askToRemove(messages: Message[]): Promise<boolean> {
  return (await confirm({ text: t.question, ok: t.remove, danger: true })) && removeMessages(messages)
}

/** Deletes messages on the server, then on this device. If that fails, shows a toast and returns false. */
export function removeMessages(messages: Message[], service: Pick<Im, 'deleteMessages'> = im): Promise<boolean> {
  return attempt(() => service.deleteMessages(messages), imTexts.noNetwork)
}
