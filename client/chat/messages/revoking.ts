import { ImCode, succeeded } from '#common/im/codes.ts'
import { imTexts } from '#im/failure-text.ts'
import { im } from '#im/sdk/im.ts'
import type { Message } from '#im/sdk/types.ts'
import { confirm } from '#ui/dialogs.tsx'
import { texts } from '#ui/language.ts'
import { showAppToast } from '#ui/toast.tsx'
import { revokedExtension } from './rewriting.ts'

const t = texts({
  question: ['撤回此消息？', 'Revoke this message?'],
  revoke: ['撤回', 'revoke'],
  tooLate: ['已超过时间无法撤回', 'Over Time,Revoke failed'],
  failed: ['撤回失败', 'Revoke failed'],
})

export async function askToRevoke(message: Message): Promise<void> {
  if (!(await confirm({ text: t.question, ok: t.revoke }))) return
  if (im.status !== 'logined') return showAppToast(imTexts.noNetwork)
  const { code } = await im.revokeMessage(message, revokedExtension(message, true))
  if (!succeeded(code)) showAppToast(code === ImCode.revokeTooLate ? t.tooLate : t.failed)
}
