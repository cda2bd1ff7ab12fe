import { observer } from 'mobx-react-lite'
import type { ReactNode } from 'react'
import type { CallPerson } from '#client/calls/call-person.ts'
import { CallVideo } from '#client/calls/call-video.tsx'
import type { OngoingCall } from '#client/calls/ongoing-call.ts'

interface PortraitProps {
  call: OngoingCall
  person: CallPerson
  onShown?: (video: HTMLVideoElement) => void
  /** Shown until the video arrives, and while the camera is off. */
  children: ReactNode
}

/** Shows a person in a call, by their video if there is one. */
export const Portrait = observer(function Portrait({ call, person, onShown, children }: PortraitProps) {
  return (
    <>
      {children}
      {person.cameraOn && person.picture && (
        <CallVideo
          person={person}
          isMirrored={person.isMe && call.own.facing === 'user'}
          floats={!person.isMe && call.others.length === 1}
          onShown={onShown}
        />
      )}
    </>
  )
})
