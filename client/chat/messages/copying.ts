import type { Kind } from '#client/chat/kinds/kind.ts'
import { kindOf, kinds } from '#client/chat/kinds/kinds.ts'
import type { Message } from '#im/sdk/types.ts'
import { copyToClipboard } from '#ui/copy.ts'

/** Returns "" if there is nothing to copy. */
export function copyTextOf(message: Message): string {
  const kind: Kind = kinds[kindOf(message)]
  return kind.copyText?.(message) ?? ''
}

export const copyMessage = (message: Message): Promise<void> => copyToClipboard(copyTextOf(message))
