import type { Im } from '#im/sdk/types.ts'

/** `left`: the person has left or disbanded the team, on this device or on another one. */
type Loss = 'dismissed' | 'removed' | 'left'

/**
 * Calls `onLoss` when the team is disbanded, or the person is no longer a member, even if the device was offline at that time.
 * Returns a function that removes the listener.
 */
export function onTeamLoss(service: Pick<Im, 'account' | 'follow'>, teamId: string, onLoss: (how: Loss) => void): () => void {
  return service.follow({
    onTeamLeft({ team, wasKicked }) {
      if (team.teamId === teamId) onLoss(wasKicked ? 'removed' : 'left')
    },
    onTeamDismissed({ team }) {
      if (team.teamId === teamId) onLoss(team.ownerAccountId === service.account ? 'left' : 'dismissed')
    },
  })
}
