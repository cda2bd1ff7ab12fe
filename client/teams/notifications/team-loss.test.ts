import { expect, test, vi } from 'vitest'
import type { Team } from '#common/im/records.ts'
import { fakeIm } from '#im/sdk/testing.ts'
import { onTeamLoss } from './team-loss.ts'

const team = (ownerAccountId: string, teamId = 't') => ({ team: { teamId, ownerAccountId } as Team, wasKicked: false })

test.each([
  ['another person disbands it', 'onTeamDismissed', team('ann'), [['dismissed']]],
  ['the person disbands it', 'onTeamDismissed', team('me'), [['left']]],
  ['the person is removed', 'onTeamLeft', { ...team('ann'), wasKicked: true }, [['removed']]],
  ['the person leaves', 'onTeamLeft', team('ann'), [['left']]],
  ['the person is removed from another team', 'onTeamLeft', { ...team('ann', 'other'), wasKicked: true }, []],
] as const)('an open team chat notices the loss of its own team only: %s', (_, event, data, calls) => {
  const im = fakeIm()
  const lost = vi.fn()
  const stop = onTeamLoss(im, 't', lost)
  im.tell(event, data)
  stop()
  im.tell(event, data)
  expect(lost.mock.calls).toEqual(calls)
})
