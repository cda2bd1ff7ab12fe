import { autorun } from 'mobx'
import { log } from '#platform/log.ts'
import type { OngoingCall } from './ongoing-call.ts'

let seen: HTMLVideoElement | undefined

/** The video lies over other apps while the person looks at them, in browsers that do it by themselves. Answers how to end that. */
export function floatOutside(video: HTMLVideoElement): () => void {
  seen = video
  return () => {
    // The next place of the call may have brought its own already.
    if (seen === video) seen = undefined
  }
}

function onAction(action: string, act: (() => unknown) | null): void {
  try {
    navigator.mediaSession?.setActionHandler(action as MediaSessionAction, act && (() => void act()))
  } catch {
    // Browsers refuse actions that they do not know.
  }
}
onAction('enterpictureinpicture', () => seen?.requestPictureInPicture())

/** The video lies there with buttons, in browsers that have them. Answers how to take them away. */
export function showButtonsOutside(call: OngoingCall, hangUp: () => void): () => void {
  const { me } = call
  const buttons = {
    togglemicrophone: () => call.setMicrophone(!me.microphoneOn),
    togglecamera: () => call.setCamera(!me.cameraOn),
    hangup: hangUp,
  }
  for (const [action, act] of Object.entries(buttons)) onAction(action, act)
  const end = autorun(() => void tellWhatIsOn(me.microphoneOn, me.cameraOn))
  return () => {
    end()
    for (const action of Object.keys(buttons)) onAction(action, null)
  }
}

async function tellWhatIsOn(microphone: boolean, camera: boolean): Promise<void> {
  try {
    await navigator.mediaSession?.setMicrophoneActive?.(microphone)
    await navigator.mediaSession?.setCameraActive?.(camera)
  } catch (error) {
    log(`[Call] the window over other apps may show it otherwise: ${error}`)
  }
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
