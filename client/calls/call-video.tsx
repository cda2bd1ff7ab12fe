import { observer } from 'mobx-react-lite'
import { useEffect, useRef } from 'react'
import type { CallPerson } from './call-person.ts'
import css from './call-video.module.css'

/** Somebody's picture, which fills the room that it is given. Their voice is heard anyway. */
export const CallVideo = observer(function CallVideo({ person: { picture, isMe }, isMirrored = isMe }: { person: CallPerson; isMirrored?: boolean }) {
  const video = useRef<HTMLVideoElement>(null)
  useEffect(() => {
    if (video.current) video.current.srcObject = picture ? new MediaStream([picture]) : null
  }, [picture])
  return <video ref={video} className={css.video} data-mirrored={isMirrored || undefined} autoPlay playsInline muted />
})
