import { z } from 'zod'
import { ImCode } from '#common/im/codes.ts'
import type { Operations } from '#server/core/operations.ts'
import { refuse } from '#server/core/refusal.ts'
import { findUsers, showUser } from '#server/people/users.ts'
import { changeProfile, mergeOwnExtension, profileFields } from './profile.ts'

const UserList = z.object({ accountIds: z.array(z.string()).max(150) })
const ProfileUpdate = z.object({ ...profileFields, mobile: z.string() }).partial()

export function userOperations(on: Operations): void {
  on('getUserList', UserList, async ({ db, account, args, app }) => {
    const users = await findUsers(db.read, args.accountIds)
    app.limits.takeMisses(account, args.accountIds, users.length)
    return users.map(user => showUser(user, { as: user.id === account ? 'self' : 'stranger', now: app.clock.now() }))
  })

  on('updateSelfUserProfile', ProfileUpdate, async ({ app, db, account, args }) => {
    app.limits.takeChange(account)
    const { serverExtension, mobile: _, ...change } = args
    if (serverExtension === undefined && Object.keys(change).length === 0)
      refuse(['没有要修改的内容', 'There is nothing to change'], ImCode.emptyProfileUpdate)
    await db.write(async tx => {
      const extension = serverExtension === undefined ? {} : { extension: await mergeOwnExtension(tx, account, serverExtension) }
      await changeProfile(tx, account, { ...change, ...extension })
    })
  })
}
