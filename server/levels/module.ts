import { randomUUID } from 'node:crypto'
import { z } from 'zod'
import { levelAt, levelStart } from '#common/levels.ts'
import type { Module } from '#server/core/module.ts'
import { says } from '#server/core/schemas.ts'
import { move, takeAssetTurn } from '#server/ledger/ledger.ts'
import { requirePerson } from '#server/people/standing-commands.ts'
import { grow, growthOf, growthTables } from './growth.ts'

const Level = z.string().regex(/^([1-9]\d?|100)$/, says('等级是 1 到 100', 'Levels are 1 to 100'))

/** Experience makes levels. */
export const levels: Module = {
  migrations: growthTables,
  personal: ['growth.accountId'],
  start({ events }) {
    events.on('assetMoved', (tx, moved) => (moved.asset === 'EXP' ? grow(tx, moved) : undefined))
  },
  commands(on) {
    on(
      'level <phone> <level>',
      'sets the level of somebody, 1 to 100, with the experience at which it begins',
      z.object({ phone: z.string(), level: Level }),
      async (tx, { input }) => {
        const { id, name } = await requirePerson(tx, input.phone)
        await takeAssetTurn(tx, id)
        const { experience } = await growthOf(tx, id, tx.now)
        const amount = levelStart(+input.level) - experience
        const title = ['等级调整', 'Level set'] as const
        if (levelAt(experience) !== +input.level)
          await move(tx, { accountId: id, asset: 'EXP', amount, house: 'operator', title, key: `operator ${randomUUID()}` })
        return `${name} (${id}) has level ${input.level}`
      },
    )
  },
}
