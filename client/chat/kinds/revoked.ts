import { readJsonRecord } from '#common/lenient.ts'
import { texts } from '#ui/language.ts'
import type { Kind, Said } from './kind.ts'

const t = texts({ line: ['此消息已撤回', 'Message revoked'] })

/** Marks the placeholder in its local extension. */
export const revokedKey = 'message/isRevokedMsg'

export const isRevoked = ({ revokeAccountId, localExtension }: Pick<Said, 'revokeAccountId' | 'localExtension'>): boolean =>
  Boolean(revokeAccountId) || readJsonRecord(localExtension)[revokedKey] === true

/** Whatever it was before: only a placeholder is left, and nothing of what it said. */
export const revoked: Kind = {
  fits: isRevoked,
  line: () => t.line,
  frame: 'quiet',
}
