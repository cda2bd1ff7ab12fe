import { UsersRound } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { JoinActionStatus, JoinActionType, type TeamJoinAction } from '#common/im/records.ts'
import { isNewAction, wantsAnswer } from './new-requests.ts'
import { AnswerButtons, RequestCard, Result } from './request-card.tsx'
import type { RequestEntry } from './request-entries.ts'
import { RequestTab } from './request-tab.tsx'
import { t } from './requests-texts.ts'
import type { TeamActions } from './team-actions.ts'

const whats = {
  [JoinActionType.application]: 'teamAsked',
  [JoinActionType.applicationRejected]: 'teamRefusedYou',
  [JoinActionType.invitation]: 'teamInvitesYou',
  [JoinActionType.invitationRejected]: 'teamInvitationRefused',
} as const

export const TeamTab = observer(function TeamTab({ model }: { model: TeamActions }) {
  return (
    <RequestTab list={model.actions} entries={model.entries} icon={<UsersRound />} empty={t.noTeams} hint={t.noTeamsHint}>
      {entry => <TeamRequest key={entry.latest.serverId} entry={entry} model={model} />}
    </RequestTab>
  )
})

const TeamRequest = observer(function TeamRequest({ entry, model }: { entry: RequestEntry<TeamJoinAction>; model: TeamActions }) {
  const { latest, older } = entry
  const { actionType, actionStatus, operatorAccountId, serverId, teamId, timestamp, postscript } = latest
  return (
    <RequestCard
      accountId={operatorAccountId}
      time={timestamp}
      unread={[latest, ...older].filter(isNewAction).length}
      what={t[whats[actionType]] + model.teamName(teamId)}
      postscript={postscript}
    >
      {wantsAnswer(latest) && actionStatus === JoinActionStatus.open && (
        <AnswerButtons busy={model.answering.runs(serverId)} onAnswer={agrees => void model.answer(latest, agrees)} />
      )}
      {wantsAnswer(latest) && resultOf(actionStatus)}
    </RequestCard>
  )
})

function resultOf(status: JoinActionStatus) {
  if (status === JoinActionStatus.agreed) return <Result agreed text={t.accepted} />
  return status !== JoinActionStatus.open && <Result text={status === JoinActionStatus.rejected ? t.rejected : t.expired} />
}
