import { z } from 'zod'
import type { OwnPresence } from '#common/presence.ts'
import { refusals } from '#common/refusals.ts'
import type { Tx } from '#server/core/database.ts'
import type { Module } from '#server/core/module.ts'
import { refuse } from '#server/core/refusal.ts'
import { Id } from '#server/core/schemas.ts'
import { type Hiding, hidesFrom, hidingOf, readHiding, setInvisible, setStealth } from '#server/people/hiding.ts'
import { hasVip } from '#server/people/standing.ts'
import { findUser } from '#server/people/users.ts'
import { presenceOf } from './presence.ts'

/** Maximum number of accounts that one account can watch. It limits the memory that the server uses. */
const mostWatched = 5000

/** Any text is accepted. Ids that are no account are reported as missing. */
const AccountIds = z.array(z.string()).min(1).max(100)

export const presence: Module = {
  start(app) {
    const { watchers } = presenceOf(app)
    app.events.on('hidingChanged', (tx, { accountId, before }) => tx.afterCommit(() => presenceOf(app).announce(accountId, before)))
    app.events.on('profileChanged', async (tx, { user, notified }) =>
      tx.afterCommit(() => {
        for (const watcher of watchers.of(user.accountId)) {
          if (!notified.has(watcher)) app.devices.sendLive(watcher, 'onUserProfileChanged', { users: [user] })
        }
      }),
    )
  },

  operations(on) {
    on(
      'subscribeUserStatus',
      z.object({
        accountIds: AccountIds,
        duration: z.int().min(60),
        immediateSync: z.boolean(),
      }),
      async ({ app, account, args: { accountIds, immediateSync } }) => {
        const presence = presenceOf(app)
        const missing = await presence.findMissing(accountIds)
        app.limits.takeMisses(account, missing, 0)
        const room = mostWatched - presence.watchers.countOf(account)
        const watched = accountIds.filter(id => !missing.includes(id)).slice(0, Math.max(0, room))
        for (const accountId of watched) presence.watchers.add(account, accountId)
        if (immediateSync && watched.length > 0) {
          const statuses = await presence.statusesFor(account, watched)
          // Sends the statuses after the reply to this request.
          setImmediate(() => app.devices.sendLive(account, 'onUserStatusChanged', { statuses }))
        }
        return accountIds.filter(id => !watched.includes(id))
      },
    )
    on('unsubscribeUserStatus', z.object({ accountIds: AccountIds }), async ({ app, account, args }) => {
      for (const accountId of args.accountIds) presenceOf(app).watchers.remove(account, accountId)
    })
  },

  routes(route) {
    route.on('GET /api/user/status', undefined, async (db, { account }) => ownPresenceOf(account, await hidingOf(db, account)))

    route.on('PUT /api/user/status', z.object({ presenceStatus: z.literal([0, 1]) }), async (tx, { app, account, input }) => {
      const invisible = input.presenceStatus === 1
      if (invisible) await requireVip(tx, account)
      const before = await hidingOf(tx, account)
      await setInvisible(tx, account, invisible)
      tx.afterCommit(() => presenceOf(app).announce(account, before))
    })

    route.free('POST /api/user/accounts/presence-status', z.object({ accounts: AccountIds }), async ({ app, account, input: { accounts } }) => {
      const missing = await presenceOf(app).findMissing(accounts)
      app.limits.takeMisses(account, missing, 0)
      const hiding = await readHiding(app.db.read, accounts)
      return accounts.map(id => {
        const invisible = hidesFrom(hiding(id), account)
        return { account: id, invisible, presenceStatus: invisible ? 1 : 0, exists: !missing.includes(id) }
      })
    })

    const Stealth = z.object({ targetAccount: Id, enabled: z.boolean() })
    route.on('PUT /api/user/stealth-accounts', Stealth, async (tx, { app, account, input: { targetAccount, enabled } }) => {
      if (enabled) {
        await requireVip(tx, account)
        if (targetAccount === account || !(await findUser(tx, targetAccount))) refuse(refusals.noAccount)
      }
      const before = await hidingOf(tx, account)
      await setStealth(tx, account, targetAccount, enabled)
      tx.afterCommit(() => presenceOf(app).announce(account, before))
      return ownPresenceOf(account, await hidingOf(tx, account))
    })
  },
}

async function requireVip(tx: Tx, account: string): Promise<void> {
  if (!(await hasVip(tx, account, tx.now))) refuse(['在线/隐身状态是VIP专属功能，开通VIP即可使用', 'Hiding your online status is part of VIP'])
}

const ownPresenceOf = (account: string, { invisible, stealthAccounts }: Hiding): OwnPresence => ({
  userId: account,
  invisible,
  presenceStatus: invisible ? 1 : 0,
  stealthAccounts,
})
