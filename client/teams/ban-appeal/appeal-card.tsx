import { CircleCheck, CircleX, Clock, Images, Undo2 } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { BanAppealStatus, type TeamBanAppeal } from '#common/ban-appeals.ts'
import { squareVersion } from '#common/files.ts'
import { Button } from '#ui/button.tsx'
import { texts } from '#ui/language.ts'
import css from './appeal-card.module.css'
import { reasons, t } from './ban-appeal-texts.ts'

const words = texts({
  waiting: ['等待审核', 'Waiting'],
  approved: ['审核通过', 'Approved'],
  returned: ['审核退回', 'Returned'],
  withdrawn: ['已撤销', 'Withdrawn'],
})

const looks = {
  [BanAppealStatus.waiting]: ['waiting', Clock],
  [BanAppealStatus.approved]: ['approved', CircleCheck],
  [BanAppealStatus.returned]: ['returned', CircleX],
  [BanAppealStatus.withdrawn]: ['withdrawn', Undo2],
} as const

const picturesShown = 4

export const AppealCard = observer(function AppealCard({ appeal, onWithdraw }: { appeal: TeamBanAppeal; onWithdraw: () => void }) {
  const { teamId, reasonCode, userStatement, contextNote, attachments, status, rejectReason, createTime, processTime } = appeal
  const [look, Icon] = looks[status]
  return (
    <article className={css.card} data-status={look}>
      <header>
        <i>
          <Icon />
        </i>
        <div>
          <h2>{t.teamId(teamId)}</h2>
          {reasons[reasonCode].label}
        </div>
        <strong>{words[look]}</strong>
      </header>
      <section>
        <h3>{t.statement}</h3>
        <p className={css.statement}>{userStatement}</p>
        {contextNote && (
          <>
            <h3>{t.note}</h3>
            <p className={css.note}>{contextNote}</p>
          </>
        )}
        {attachments.length > 0 && <Screenshots addresses={attachments} />}
        <p className={css.times}>
          {t.sentAt(createTime)}
          {processTime && <br />}
          {processTime && t.handledAt(processTime)}
        </p>
        {rejectReason && (
          <p className={css.reject}>
            <b>{t.returned}</b>
            {rejectReason}
          </p>
        )}
        {status === BanAppealStatus.waiting && (
          <Button look="soft" wide onTap={onWithdraw}>
            {t.withdraw}
          </Button>
        )}
      </section>
    </article>
  )
})

/** What has no place any more is counted on the last one. */
const Screenshots = observer(function Screenshots({ addresses }: { addresses: readonly string[] }) {
  const hidden = addresses.length > picturesShown ? addresses.length - picturesShown + 1 : 0
  return (
    <>
      <h3>
        <Images />
        {t.screenshots(addresses.length)}
      </h3>
      <div className={css.pictures}>
        {addresses.slice(0, addresses.length - hidden).map(address => (
          <img key={address} src={squareVersion(address, 216)} alt="" />
        ))}
        {hidden > 0 && <span>+{hidden}</span>}
      </div>
    </>
  )
})
