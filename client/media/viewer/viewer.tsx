import { openOverlay } from '#ui/navigation.tsx'
import { PictureViewer } from './picture-viewer.tsx'
import { VideoViewer } from './video-viewer.tsx'

export interface ViewerItem {
  url: string
  /** Address of a copy on this device. It is displayed first, and `url` only if it fails to load. */
  localUrl?: string
  /** Size in pixels, if it is known before loading. */
  width?: number
  height?: number
  /** Milliseconds. Only for videos. */
  duration?: number
  /** Address of a thumbnail, or of a video's first frame. Displayed until the full file is loaded. */
  preview?: string
  /** Returns the thumbnail on the page, if it still exists. The viewer opens out of it and closes back into it. */
  thumbnailElement?: () => HTMLElement | undefined
  /** Name of the sender, for pictures and videos in chats. */
  sender?: string
}

export interface ViewerOptions {
  /** Whether there is a button for saving. Default: true. */
  canSave?: boolean
  /** Whether there is a button for sending the picture or video to chats. Works only for uploaded files. */
  canShare?: boolean
}

/** Opens pictures in full screen, starting with the one at `index`. Resolves when the viewer closes. */
export async function openPictures(pictures: readonly ViewerItem[], index: number, options: ViewerOptions = {}): Promise<void> {
  if (pictures.length > 0) await openOverlay('full', <PictureViewer pictures={pictures} first={index} options={options} />)
}

export async function openVideo(video: ViewerItem, options: ViewerOptions = {}): Promise<void> {
  await openOverlay('full', <VideoViewer video={video} options={options} />)
}
