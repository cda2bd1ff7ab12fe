import type { Module } from '#server/core/module.ts'
import { requireTeam } from '#server/teams/rights.ts'
import { banAppealTables } from './appeals.ts'
import { banTeam, endTeamBans } from './bans.ts'
import { teamBanCommands } from './commands.ts'
import { teamBanRoutes } from './routes.ts'

/** The operator bans teams, and their owners can appeal. */
export const teamBans: Module = {
  migrations: banAppealTables,
  personal: ['banAppeals.accountId'],
  routes: teamBanRoutes,
  commands: teamBanCommands,
  start(app) {
    app.events.on('reportUpheld', async (tx, { kind, targetId, reasonName, until }) => {
      // Without a ban, the team may be dismissed already.
      if (kind !== 'team' || until <= tx.now) return
      const { bannedUntil } = await requireTeam(tx, targetId)
      // A longer ban stays in force.
      if (until > bannedUntil) await banTeam(tx, targetId, until, reasonName)
    })
    app.jobs.every(10_000, 'end bans of teams', () => app.db.write(endTeamBans))
  },
}
