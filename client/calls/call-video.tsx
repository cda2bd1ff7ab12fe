import { observer } from 'mobx-react-lite'
import { useEffect, useRef, useState } from 'react'
import type { CallPerson } from './call-person.ts'
import css from './call-video.module.css'
import { floatOutside } from './float-outside.ts'

interface CallVideoProps {
  person: CallPerson
  isMirrored?: boolean
  /** It stays in sight while the person looks at another app, where the browser can do it. */
  floats?: boolean
  /** Its first picture is there. */
  onShown?: (video: HTMLVideoElement) => void
}

/** Somebody's picture, which fills the room that it is given. Their voice is heard anyway. */
export const CallVideo = observer(function CallVideo({ person: { picture, isMe }, isMirrored = isMe, floats, onShown }: CallVideoProps) {
  const video = useRef<HTMLVideoElement>(null)
  const [isShown, setShown] = useState(false)
  useEffect(() => {
    if (video.current) video.current.srcObject = picture ? new MediaStream([picture]) : null
  }, [picture])
  useEffect(() => {
    if (floats && video.current) return floatOutside(video.current)
  }, [floats])
  return (
    <video
      ref={video}
      className={css.video}
      data-mirrored={isMirrored || undefined}
      data-shown={isShown || undefined}
      autoPlay
      playsInline
      muted
      onLoadedData={({ currentTarget }) => {
        setShown(true)
        onShown?.(currentTarget)
      }}
    />
  )
})
