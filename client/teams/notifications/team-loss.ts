import type { Im } from '#im/sdk/types.ts'

/** Calls when somebody else has ended the team or my part in it, also while this device was away. Answers how to stop that. */
export function onTeamLoss(service: Pick<Im, 'account' | 'on'>, teamId: string, lost: (how: 'dismissed' | 'removed') => void): () => void {
  const ends = [
    service.on('onTeamLeft', ({ team, wasKicked }) => {
      if (team.teamId === teamId && wasKicked) lost('removed')
    }),
    service.on('onTeamDismissed', ({ team }) => {
      if (team.teamId === teamId && team.ownerAccountId !== service.account) lost('dismissed')
    }),
  ]
  return () => {
    for (const end of ends) end()
  }
}
