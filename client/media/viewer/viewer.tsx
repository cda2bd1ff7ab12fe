import { lazy } from 'react'
import { openOverlay } from '#ui/navigation.tsx'

export interface ViewerPicture {
  url: string
  /** Small version that is already on the screen. */
  preview?: string
}

const PictureViewer = lazy(() => import('./picture-viewer.tsx'))

/** Opens pictures full screen, beginning with the one at `index`; settles when the viewer closes. */
export async function openPictures(pictures: readonly ViewerPicture[], index: number): Promise<void> {
  if (pictures.length > 0) await openOverlay('full', <PictureViewer pictures={pictures} first={index} />)
}
