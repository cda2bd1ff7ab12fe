import type { Im } from '#im/sdk/types.ts'

/** Calls when somebody else has ended the team or my part in it, also while this device was away. Answers how to stop that. */
export function onTeamLoss(service: Pick<Im, 'account' | 'follow'>, teamId: string, lost: (how: 'dismissed' | 'removed') => void): () => void {
  return service.follow({
    onTeamLeft({ team, wasKicked }) {
      if (team.teamId === teamId && wasKicked) lost('removed')
    },
    onTeamDismissed({ team }) {
      if (team.teamId === teamId && team.ownerAccountId !== service.account) lost('dismissed')
    },
  })
}
