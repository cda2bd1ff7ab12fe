import { observer } from 'mobx-react-lite'
import { userPage } from '#client/contacts/user-page/pages.ts'
import { ApplicationStatus, type FriendApplication } from '#common/im/records.ts'
import { people } from '#im/people/people.ts'
import { VipNameText } from '#im/people/vip-name-text.tsx'
import { session } from '#im/session.ts'
import { Avatar } from '#ui/avatar.tsx'
import { Badge } from '#ui/badge.tsx'
import { Button } from '#ui/button.tsx'
import { openPage } from '#ui/navigation.tsx'
import { formatClock } from '#ui/time.ts'
import { type FriendRequestEntry, unreadIn } from './request-entries.ts'
import css from './request-row.module.css'
import { t } from './requests-texts.ts'
import { peerOf, type VerifyListModel } from './verify-list-model.ts'

const { pending, agreed, rejected, added } = ApplicationStatus

export const RequestRow = observer(function RequestRow({ entry, model }: { entry: FriendRequestEntry; model: VerifyListModel }) {
  const { latest } = entry
  const outgoing = latest.applicantAccountId === session.accountId
  const peer = peerOf(latest, session.accountId)
  const unread = unreadIn(entry)
  return (
    <article className={css.card}>
      <button type="button" className={css.person} onClick={() => void openPage(userPage, { accountId: peer })}>
        <span className={css.avatar}>
          <Avatar name={people.nicknameOf(peer) || peer} src={people.avatarOf(peer)} seed={peer} size={44} />
          {unread > 1 && <Badge count={unread} />}
        </span>
        <span className={css.texts}>
          <span className={css.name}>
            <VipNameText accountId={peer} />
            <time>{timeLabel(latest.timestamp)}</time>
          </span>
          <span className={css.what}>{outgoing ? whatTheySaid(latest) : latest.status === added ? t.addedYou : t.asksYou}</span>
        </span>
      </button>
      {latest.postscript && <p className={css.postscript}>{latest.postscript}</p>}
      {!outgoing && <Answer application={latest} model={model} />}
    </article>
  )
})

const Answer = observer(function Answer({ application, model }: { application: FriendApplication; model: VerifyListModel }) {
  const { applicantAccountId: applicant, status } = application
  if (status === added) return null
  if (status !== pending) return <p className={css.result}>{status === agreed ? t.accepted : status === rejected ? t.rejected : t.expired}</p>
  const busy = model.answering === applicant
  return (
    <div className={css.buttons}>
      <Button look="soft" disabled={busy} onTap={() => void model.reject(applicant)}>
        {t.reject}
      </Button>
      <Button busy={busy} onTap={() => void model.accept(applicant)}>
        {t.accept}
      </Button>
    </div>
  )
})

function whatTheySaid({ status }: FriendApplication): string {
  if (status === agreed || status === added) return t.youAreFriends
  if (status === rejected) return t.refusedYou
  return status === pending ? t.waiting : t.expired
}

/** The hour today, then how many days ago, then the date. */
function timeLabel(time: number): string {
  const days = Math.trunc((Date.now() - time) / (24 * 3600_000))
  const date = new Date(time)
  if (days <= 0) return formatClock(date)
  if (days < 7) return days === 1 ? t.yesterday : t.daysAgo(days)
  return `${date.getMonth() + 1}/${date.getDate()}`
}
