import { openOverlay } from '#ui/navigation.tsx'
import { PictureViewer } from './picture-viewer.tsx'
import { VideoViewer } from './video-viewer.tsx'

interface Viewed {
  url: string
  /** As far as it is known before it has loaded. */
  width?: number
  height?: number
  /** Its small version, as long as that is on the screen: it comes out of there and goes back. */
  small?: () => HTMLElement | undefined
}
export interface ViewerPicture extends Viewed {
  /** Address of a small version, which is seen until the picture has come. */
  preview?: string
}
export type ViewerVideo = Viewed

/** Opens pictures full screen, beginning with the one at `index`; settles when the viewer closes. */
export async function openPictures(pictures: readonly ViewerPicture[], index: number): Promise<void> {
  if (pictures.length > 0) await openOverlay('full', <PictureViewer pictures={pictures} first={index} />)
}

export async function openVideo(video: ViewerVideo): Promise<void> {
  await openOverlay('full', <VideoViewer video={video} />)
}
