import type { Im } from '#im/sdk/types.ts'

/** `left`: by my own doing, here or on another device. */
type Loss = 'dismissed' | 'removed' | 'left'

/** Calls when the team or my part in it has ended, also while this device was away. Answers how to stop that. */
export function onTeamLoss(service: Pick<Im, 'account' | 'follow'>, teamId: string, lost: (how: Loss) => void): () => void {
  return service.follow({
    onTeamLeft({ team, wasKicked }) {
      if (team.teamId === teamId) lost(wasKicked ? 'removed' : 'left')
    },
    onTeamDismissed({ team }) {
      if (team.teamId === teamId) lost(team.ownerAccountId === service.account ? 'left' : 'dismissed')
    },
  })
}
