import { observer } from 'mobx-react-lite'
import type { ReactNode } from 'react'
import type { CallPerson } from '#client/calls/call-person.ts'
import { CallVideo } from '#client/calls/call-video.tsx'
import type { OngoingCall } from '#client/calls/ongoing-call.ts'

interface PortraitProps {
  call: OngoingCall
  person: CallPerson
  onShown?: (video: HTMLVideoElement) => void
  /** Until the picture is there, and while the camera is off. */
  children: ReactNode
}

/** What is seen of somebody in a call. */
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
