import { CircleCheck, CircleX } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import type { ReactNode } from 'react'
import { openUser } from '#client/contacts/user-page/pages.ts'
import { day } from '#common/durations.ts'
import { PersonAvatar } from '#im/people/person-avatar.tsx'
import { VipNameText } from '#im/people/vip-name-text.tsx'
import { Badge } from '#ui/badge.tsx'
import { Button } from '#ui/button.tsx'
import { Card } from '#ui/rows.tsx'
import { formatClock } from '#ui/time.ts'
import css from './request-card.module.css'
import { t } from './requests-texts.ts'

interface RequestCardProps {
  /** The account whose name and avatar are shown. */
  accountId: string
  time: number
  /** How many of the requests in this row are new. */
  unread: number
  what: string
  postscript: string
  /** The buttons, or the answer that was given. */
  children?: ReactNode
}

export const RequestCard = observer(function RequestCard({ accountId, time, unread, what, postscript, children }: RequestCardProps) {
  return (
    <Card>
      <button type="button" className={css.person} onClick={() => openUser(accountId)}>
        <span className={css.avatar}>
          <PersonAvatar accountId={accountId} size={44} />
          {unread > 1 && <Badge count={unread} />}
        </span>
        <span className={css.texts}>
          <span className={css.name}>
            <VipNameText accountId={accountId} />
            <time>{timeLabel(time)}</time>
          </span>
          <span className={css.what}>{what}</span>
        </span>
      </button>
      {postscript && <p className={css.postscript}>{postscript}</p>}
      {children}
    </Card>
  )
})

export const AnswerButtons = observer(function AnswerButtons({ busy, onAnswer }: { busy: boolean; onAnswer: (agrees: boolean) => void }) {
  return (
    <div className={css.buttons}>
      <Button look="soft" disabled={busy} onTap={() => onAnswer(false)}>
        {t.reject}
      </Button>
      <Button busy={busy} onTap={() => onAnswer(true)}>
        {t.accept}
      </Button>
    </div>
  )
})

/** The answer to a request. */
export function Result({ agreed, text }: { agreed?: boolean; text: string }) {
  return (
    <p className={css.result} data-agreed={agreed || undefined}>
      {agreed ? <CircleCheck /> : <CircleX />}
      {text}
    </p>
  )
}

/** The time for the last 24 hours, then the number of days, and the date after a week. */
function timeLabel(time: number): string {
  const days = Math.trunc((Date.now() - time) / day)
  const date = new Date(time)
  if (days <= 0) return formatClock(date)
  if (days < 7) return days === 1 ? t.yesterday : t.daysAgo(days)
  return `${date.getMonth() + 1}/${date.getDate()}`
}
