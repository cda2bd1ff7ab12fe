import { openOverlay } from '#ui/navigation.tsx'
import { PictureViewer } from './picture-viewer.tsx'
import { VideoViewer } from './video-viewer.tsx'

export interface Viewed {
  url: string
  /** The same on this device, from where it is shown as long as it can be. */
  local?: string
  /** As far as it is known before it has loaded. */
  width?: number
  height?: number
  /** Milliseconds, of a video. */
  duration?: number
  /** Address of a small version, or of a video's first picture: it is seen until the whole has come. */
  preview?: string
  /** That on the screen, as long as it is there: it comes out of there and goes back. */
  small?: () => HTMLElement | undefined
  /** Who has sent it, in chats. */
  sender?: string
}

export interface ViewerOptions {
  /** Offered unless said otherwise. */
  canSave?: boolean
  /** Into chats; only for what is uploaded. */
  canShare?: boolean
}

/** Opens pictures full screen, beginning with the one at `index`; settles when the viewer closes. */
export async function openPictures(pictures: readonly Viewed[], index: number, options: ViewerOptions = {}): Promise<void> {
  if (pictures.length > 0) await openOverlay('full', <PictureViewer pictures={pictures} first={index} options={options} />)
}

export async function openVideo(video: Viewed, options: ViewerOptions = {}): Promise<void> {
  await openOverlay('full', <VideoViewer video={video} options={options} />)
}
