let seen: HTMLVideoElement | undefined

/** The video lies over other apps while the person looks at them, in browsers that can do it. Answers how to end that. */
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
