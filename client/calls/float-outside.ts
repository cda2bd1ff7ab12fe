import { log } from '#platform/log.ts'

let seen: HTMLVideoElement | undefined

/** The video lies over other apps while the person looks at them, in browsers that do it by themselves. Answers how to end that. */
export function floatOutside(video: HTMLVideoElement): () => void {
  seen = video
  return () => {
    // The next place of the call may have brought its own already.
    if (seen === video) seen = undefined
  }
}

try {
  navigator.mediaSession?.setActionHandler('enterpictureinpicture' as MediaSessionAction, () => void seen?.requestPictureInPicture())
} catch {
  // Browsers refuse actions that they do not know.
}

/** It does so from now on, whatever the person looks at: more browsers can do that, but only after a tap. False where it cannot. */
export async function floatFromNow(video: HTMLVideoElement, left: () => void): Promise<boolean> {
  if (!document.pictureInPictureEnabled) return false
  try {
    await video.requestPictureInPicture()
    video.addEventListener('leavepictureinpicture', left, { once: true })
    return true
  } catch (error) {
    log(`[Call] no window over other apps: ${error}`)
    return false
  }
}
