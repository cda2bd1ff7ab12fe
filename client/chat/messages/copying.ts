import type { Kind } from '#client/chat/kinds/kind.ts'
import { kindOf, kinds } from '#client/chat/kinds/kinds.ts'
import type { Message } from '#im/sdk/types.ts'
import { copyText } from '#platform/clipboard.ts'
import { texts } from '#ui/language.ts'
import { showAppToast } from '#ui/toast.tsx'

const t = texts({ copied: ['复制成功', 'Copy Success'] })

/** "" where there is nothing to copy. */
export function copyTextOf(message: Message): string {
  const kind: Kind = kinds[kindOf(message)]
  return kind.copyText?.(message) ?? ''
}

export async function copyMessage(message: Message): Promise<void> {
  if (await copyText(copyTextOf(message))) showAppToast(t.copied)
}
