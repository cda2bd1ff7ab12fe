import { Phone, PhoneOff, Video } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { useState } from 'react'
import type { OngoingCall } from '#client/calls/ongoing-call.ts'
import { openPictureInPicture } from '#client/calls/picture-in-picture.ts'
import { CallType } from '#common/calls.ts'
import { people } from '#im/people/people.ts'
import { PersonAvatar } from '#im/people/person-avatar.tsx'
import { Backdrop } from './backdrop.tsx'
import css from './call-corner.module.css'
import type { CallProps } from './call-page.tsx'
import { CallState } from './call-top.tsx'
import { useTapOrDrag } from './draggable-position.ts'
import { Portrait } from './portrait.tsx'
import { RoundButton } from './round-button.tsx'
import type { ShownCall } from './shown-call.tsx'
import { callTitle, t } from './texts.ts'

/** Shows the call above other pages: an incoming call as a banner, and an answered one in a small window. */
export const CallCorner = observer(function CallCorner({ shown }: { shown: ShownCall }) {
  const { call, place } = shown
  return (
    <div className={css.frame}>
      {call && place === 'banner' && <Banner call={call} shown={shown} />}
      {call && place === 'window' && <Window call={call} shown={shown} />}
    </div>
  )
})

const Banner = observer(function Banner({ call, shown }: CallProps) {
  return (
    <section className={css.banner} role="alert">
      <button type="button" className={css.who} onClick={() => void shown.enlarge()}>
        <PersonAvatar accountId={call.callerId} size={48} />
        <span>
          <strong>{people.nameOf(call.callerId)}</strong>
          {callTitle(call)}
        </span>
      </button>
      <RoundButton icon={<PhoneOff />} label={t.hangUp} isLabelHidden look="hang-up" size="small" onTap={() => shown.hangUp()} />
      <RoundButton
        icon={call.callType === CallType.video ? <Video /> : <Phone />}
        label={t.accept}
        isLabelHidden
        look="accept"
        size="small"
        onTap={() => void shown.accept()}
      />
    </section>
  )
})

const Window = observer(function Window({ call, shown }: CallProps) {
  const { window } = shown
  const moving = useTapOrDrag(window, () => void shown.enlarge())
  const person = shownPersonOf(call)
  const [isOutside, setOutside] = useState(false)
  const float = async (video: HTMLVideoElement) => {
    const left = () => {
      setOutside(false)
      // Returns to the call page if the user has closed the picture-in-picture window, but not if it closed because the video is gone.
      if (video.isConnected) void shown.enlarge()
    }
    setOutside(await openPictureInPicture(video, left))
  }
  return (
    <button
      type="button"
      className={css.window}
      aria-label={t.backToCall}
      data-outside={isOutside || undefined}
      style={{ ...window.size, right: window.right, top: window.top }}
      {...moving}
    >
      <Portrait call={call} person={person} onShown={video => void float(video)}>
        <Backdrop accountId={person.accountId} />
        <PersonAvatar accountId={person.accountId} size={56} />
      </Portrait>
      <span className={css.state}>
        <CallState call={call} />
      </span>
    </button>
  )
})

/** The person in the small window. In a team call, a member who is speaking, or else one with a video. */
function shownPersonOf({ others, me }: OngoingCall) {
  return others.find(({ isSpeaking }) => isSpeaking) ?? others.find(({ picture, cameraOn }) => picture && cameraOn) ?? others[0] ?? me
}
