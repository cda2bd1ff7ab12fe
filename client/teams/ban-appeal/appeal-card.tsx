import { CircleCheck, CircleX, Clock, Undo2 } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { BanAppealStatus, type TeamBanAppeal } from '#common/ban-appeals.ts'
import { Button } from '#ui/button.tsx'
import { CaseCard, CaseNote, CasePictures, CaseText } from '#ui/case-card.tsx'
import { texts } from '#ui/language.ts'
import { showChinaTime } from '#ui/time.ts'
import { reasons, t } from './ban-appeal-texts.ts'

const words = texts({
  waiting: ['等待审核', 'Waiting'],
  accepted: ['审核通过', 'Approved'],
  refused: ['审核退回', 'Returned'],
  over: ['已撤销', 'Withdrawn'],
})

const looks = {
  [BanAppealStatus.waiting]: ['waiting', Clock],
  [BanAppealStatus.approved]: ['accepted', CircleCheck],
  [BanAppealStatus.returned]: ['refused', CircleX],
  [BanAppealStatus.withdrawn]: ['over', Undo2],
} as const

export const AppealCard = observer(function AppealCard({ appeal, onWithdraw }: { appeal: TeamBanAppeal; onWithdraw: () => void }) {
  const { teamId, reasonCode, userStatement, contextNote, attachments, status, rejectReason, createTime, processTime } = appeal
  const [state, Icon] = looks[status]
  return (
    <CaseCard state={state} status={words[state]} icon={<Icon />} title={t.teamId(teamId)} detail={reasons[reasonCode].label}>
      <CaseText title={t.statement}>{userStatement}</CaseText>
      {contextNote && (
        <CaseText title={t.note} lines={4}>
          {contextNote}
        </CaseText>
      )}
      <CasePictures title={t.screenshots(attachments.length)} addresses={attachments} />
      <CaseNote>
        {t.sentAt(showChinaTime(createTime))}
        {processTime && <br />}
        {processTime && t.handledAt(showChinaTime(processTime))}
      </CaseNote>
      {rejectReason && <CaseNote title={t.returned}>{rejectReason}</CaseNote>}
      {status === BanAppealStatus.waiting && (
        <Button look="soft" danger wide onTap={onWithdraw}>
          {t.withdraw}
        </Button>
      )}
    </CaseCard>
  )
})
