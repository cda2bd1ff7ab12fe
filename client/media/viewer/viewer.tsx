export interface ViewerPicture {
  url: string
  /** Small version that is already on the screen. */
  preview?: string
}

/** Opens pictures full screen, beginning with the one at `index`. */
export async function openPictures(_pictures: readonly ViewerPicture[], _index = 0): Promise<void> {}
