import { z } from 'zod'
import { findBannedWord } from '#server/common-info/banned-words.ts'
import { refuse } from '#server/core/refusal.ts'
import type { Routes } from '#server/core/routes.ts'
import { Id } from '#server/core/schemas.ts'
import { block, unblock } from '#server/people/blocks.ts'
import { privacyOf } from '#server/users/privacy.ts'
import { accept, apply } from './applications.ts'
import { changeFriend, endFriendship } from './friends.ts'
import { lookUp } from './lookup.ts'
import { Alias } from './operations.ts'

const Friend = z.object({ friendAccountId: Id })

export function friendRoutes(route: Routes): void {
  const Lookup = z.object({ keyword: z.string().trim().min(1).max(64), searchType: z.enum(['phone', 'account']).default('account') })
  route.get('/api/friend/user-lookup', { query: Lookup }, async ({ app, db, account, query }) => {
    // It tells whose a phone number is: enough for a person who types, too little for a list of numbers.
    app.limits.take(`searches of ${account}`, 300, 24 * 3600_000)
    const user = await lookUp(db.read, query.keyword, query.searchType === 'phone')
    if (!user) return { imAccountId: '' }
    return { imAccountId: user.id, nickname: user.name, ...(user.avatar ? { avatarUrl: user.avatar } : {}) }
  })

  const Message = z
    .string()
    .max(200, '验证信息太长')
    .refine(text => !findBannedWord(text), '验证信息包含敏感词')
  const Add = z.object({ targetAccount: Id, source: z.enum(['card', 'circle']), message: Message.default('') })
  route.post('/api/friend/add', { body: Add }, async ({ app, db, account, body: { targetAccount, source, message } }) => {
    app.limits.takeApproach(account)
    return db.write(async tx => {
      const established = await apply(tx, { applicantId: account, recipientId: targetAccount, postscript: message }, source)
      const { addFriendMode } = await privacyOf(tx, targetAccount)
      return { targetAccount, addFriendMode, established }
    })
  })

  route.post('/api/friend/accept', { body: Friend.extend({ alias: Alias.optional() }) }, ({ db, account, body: { friendAccountId, alias } }) =>
    db.write(async tx => {
      if (!(await accept(tx, account, friendAccountId))) refuse('好友申请不存在或已过期')
      if (alias) await changeFriend(tx, account, friendAccountId, { alias })
    }),
  )

  route.post('/api/friend/delete', { body: Friend }, ({ db, account, body }) => db.write(tx => endFriendship(tx, account, body.friendAccountId)))

  route.post('/api/friend/block', { body: Friend }, async ({ db, account, body }) => {
    if (!(await db.write(tx => block(tx, account, body.friendAccountId)))) refuse('用户不存在')
  })

  route.post('/api/friend/unblock', { body: Friend }, ({ db, account, body }) => db.write(tx => unblock(tx, account, body.friendAccountId)))
}
