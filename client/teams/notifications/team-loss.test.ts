import { expect, test, vi } from 'vitest'
import type { Team } from '#common/im/records.ts'
import { fakeIm } from '#im/sdk/testing.ts'
import { onTeamLoss } from './team-loss.ts'

const team = (ownerAccountId: string, teamId = 't') => ({ team: { teamId, ownerAccountId } as Team, wasKicked: false })

test.each([
  ['somebody dismissed the team', 'onTeamDismissed', team('ann'), [['dismissed']]],
  ['I dismissed it', 'onTeamDismissed', team('me'), [['left']]],
  ['I was removed', 'onTeamLeft', { ...team('ann'), wasKicked: true }, [['removed']]],
  ['I left', 'onTeamLeft', team('ann'), [['left']]],
  ['I was removed from another one', 'onTeamLeft', { ...team('ann', 'other'), wasKicked: true }, []],
] as const)('%s', (_, event, data, calls) => {
  const im = fakeIm()
  const lost = vi.fn()
  const stop = onTeamLoss(im, 't', lost)
  im.tell(event, data)
  stop()
  im.tell(event, data)
  expect(lost.mock.calls).toEqual(calls)
})
