import { when } from 'mobx'
import { observer } from 'mobx-react-lite'
import { type CSSProperties, useEffect, useState } from 'react'
import type { OngoingCall } from '#client/calls/ongoing-call.ts'
import { people } from '#im/people/people.ts'
import { usePage } from '#ui/navigation.tsx'
import { Backdrop } from './backdrop.tsx'
import css from './call-page.module.css'
import type { DraggablePosition } from './draggable-position.ts'
import type { ShownCall } from './shown-call.tsx'
import { TeamCall } from './team-call.tsx'
import { TeamInvitation } from './team-invitation.tsx'
import { callTitle } from './texts.ts'
import { TwoPeople } from './two-people.tsx'

export interface CallProps {
  call: OngoingCall
  shown: ShownCall
}

/** Shows a call on the full screen. Going back makes it small, but does not end it. */
export const CallPage = observer(function CallPage({ call, shown }: CallProps) {
  const page = usePage()
  useEffect(
    () =>
      when(
        () => shown.place !== 'page' || shown.call !== call,
        () => page.close(),
      ),
    [page, call, shown],
  )
  // Remembers the other person, who may leave the call before the page has closed.
  const [other] = useState(() => (call.teamId ? call.callerId : call.others[0]?.accountId))
  const Content = !call.teamId ? TwoPeople : call.status === 'incoming' ? TeamInvitation : TeamCall
  return (
    <div className={css.page} data-origin={shown.origin} style={shrinkStyle(shown.window)}>
      <Backdrop accountId={other ?? ''} />
      {/* Tells screen readers who is calling, as soon as the page opens. */}
      <span id={page.titleId} hidden>
        {people.nameOf(other ?? '')} {callTitle(call)}
      </span>
      <Content call={call} shown={shown} />
    </div>
  )
})

/** CSS values that shrink the page to the place and size of the small window. */
function shrinkStyle({ right, top, size }: DraggablePosition): CSSProperties {
  const stack = document.querySelector('[data-state="open"]')
  const [width, height] = [stack?.clientWidth ?? innerWidth, stack?.clientHeight ?? innerHeight]
  const scale = Math.max(size.width / width, size.height / height)
  const [cutX, cutY] = [(width - size.width / scale) / 2, (height - size.height / scale) / 2]
  const [x, y] = [width - right - size.width - cutX * scale, top - cutY * scale]
  return {
    '--small': `translate(${x}px, ${y}px) scale(${scale})`,
    '--cut': `inset(${cutY}px ${cutX}px round ${20 / scale}px)`,
  } as CSSProperties
}
