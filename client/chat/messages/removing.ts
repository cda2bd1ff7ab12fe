import { succeeded } from '#common/im/codes.ts'
import { imTexts } from '#im/failure-text.ts'
import { im } from '#im/sdk/im.ts'
import type { Im, Message } from '#im/sdk/types.ts'
import { confirm } from '#ui/dialogs.tsx'
import { texts } from '#ui/language.ts'
import { showAppToast } from '#ui/toast.tsx'

const t = texts({
  question: ['删除此消息？', 'Delete this message?'],
  remove: ['删除', 'delete'],
})

/** True when they are gone. */
export async function askToRemove(messages: Message[]): Promise<boolean> {
  return (await confirm({ text: t.question, ok: t.remove, danger: true })) && removeMessages(messages)
}

/** They stay when the service cannot be told. */
export async function removeMessages(messages: Message[], service: Pick<Im, 'status' | 'deleteMessages'> = im): Promise<boolean> {
  // What it never had is gone without it.
  const canTell = service.status === 'logined' || messages.every(message => !message.messageServerId)
  const isGone = canTell && succeeded((await service.deleteMessages(messages)).code)
  if (!isGone) showAppToast(imTexts.noNetwork)
  return isGone
}
