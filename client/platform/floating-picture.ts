import { log } from './log.ts'

/** Shows a picture in a small window over whatever the person does, also in other apps. False where the browser does not, or only after a tap. */
export async function floatOverApps(video: HTMLVideoElement, left: () => void): Promise<boolean> {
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
