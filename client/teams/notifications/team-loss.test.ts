import { expect, test, vi } from 'vitest'
import { onTeamLoss } from './team-loss.ts'

const team = (ownerAccountId: string, teamId = 't') => ({ team: { teamId, ownerAccountId } })

test.each([
  ['somebody dismissed the team', 'onTeamDismissed', team('ann'), [['dismissed']]],
  ['I dismissed it', 'onTeamDismissed', team('me'), []],
  ['I was removed', 'onTeamLeft', { ...team('ann'), wasKicked: true }, [['removed']]],
  ['I left', 'onTeamLeft', { ...team('ann'), wasKicked: false }, []],
  ['I was removed from another one', 'onTeamLeft', { ...team('ann', 'other'), wasKicked: true }, []],
])('%s', (_, event, data, calls) => {
  const listeners = new Map<string, (data: unknown) => void>()
  const on = (name: string, listener: (data: unknown) => void) => {
    listeners.set(name, listener)
    return () => listeners.delete(name)
  }
  const lost = vi.fn()
  const stop = onTeamLoss({ account: 'me', on } as never, 't', lost)
  listeners.get(event)?.(data)
  expect(lost.mock.calls).toEqual(calls)
  stop()
  expect(listeners.size).toBe(0)
})
