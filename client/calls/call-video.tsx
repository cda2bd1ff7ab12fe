import { observer } from 'mobx-react-lite'
import { useEffect, useRef, useState } from 'react'
import type { CallPerson } from './call-person.ts'
import css from './call-video.module.css'
import { enablePictureInPicture } from './picture-in-picture.ts'

interface CallVideoProps {
  person: CallPerson
  isMirrored?: boolean
  /** Keeps the video visible over other apps (picture-in-picture), if the browser can do that. */
  floats?: boolean
  /** Called when the first frame has loaded. */
  onShown?: (video: HTMLVideoElement) => void
}

/** The video of a person in a call, as large as its parent. `CallPerson` plays the sound. */
export const CallVideo = observer(function CallVideo({ person: { picture, isMe }, isMirrored = isMe, floats, onShown }: CallVideoProps) {
  const video = useRef<HTMLVideoElement>(null)
  const [isShown, setShown] = useState(false)
  useEffect(() => {
    if (video.current) video.current.srcObject = picture ? new MediaStream([picture]) : null
  }, [picture])
  useEffect(() => {
    if (floats && video.current) return enablePictureInPicture(video.current)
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
