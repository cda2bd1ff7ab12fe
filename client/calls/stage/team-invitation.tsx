import { BellOff } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { people } from '#im/people/people.ts'
import { PersonAvatar } from '#im/people/person-avatar.tsx'
import { Answer } from './answer.tsx'
import type { CallProps } from './call-page.tsx'
import css from './team-invitation.module.css'
import { callTitle, t } from './texts.ts'

/** The page of an incoming team call. */
export const TeamInvitation = observer(function TeamInvitation({ call, shown }: CallProps) {
  const { callerId } = call
  const others = call.others.filter(({ accountId }) => accountId !== callerId)
  return (
    <div className={css.page}>
      <button type="button" className={css.ignore} onClick={() => shown.ignore()}>
        <BellOff />
        {t.ignore}
      </button>
      <div className={css.who}>
        <PersonAvatar accountId={callerId} size={124} />
        <h1>{people.nameOf(callerId)}</h1>
        <p>{callTitle(call)}</p>
        {others.length > 0 && (
          <section>
            {t.othersInCall(others.length)}
            <div>
              {others.map(({ accountId }) => (
                <PersonAvatar key={accountId} accountId={accountId} size={40} />
              ))}
            </div>
          </section>
        )}
      </div>
      <Answer call={call} shown={shown} />
    </div>
  )
})
