import { ImCode } from '#common/im/codes.ts'
import { attempt } from '#im/attempt.ts'
import { im } from '#im/sdk/im.ts'
import type { ImResult, Message } from '#im/sdk/types.ts'
import { confirm } from '#ui/dialogs.tsx'
import { texts } from '#ui/language.ts'
import { revokedExtension } from './rewriting.ts'

const t = texts({
  question: ['撤回此消息？', 'Revoke this message?'],
  revoke: ['撤回', 'revoke'],
  tooLate: ['已超过时间无法撤回', 'Over Time,Revoke failed'],
  failed: ['撤回失败', 'Revoke failed'],
})

export async function askToRevoke(message: Message): Promise<void> {
  if (!(await confirm({ text: t.question, ok: t.revoke }))) return
  const explain = ({ code }: ImResult<unknown>) => (code === ImCode.revokeTooLate ? t.tooLate : t.failed)
  await attempt(() => im.revokeMessage(message, revokedExtension(message, true)), explain)
}
