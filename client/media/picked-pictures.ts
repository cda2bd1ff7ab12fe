import { makeAutoObservable, runInAction } from 'mobx'
import type { UploadScene } from '#common/files.ts'
import { uploadFile } from '#net/uploads.ts'
import { pickFiles } from '#platform/pick-files.ts'
import { texts } from '#ui/language.ts'
import type { GridPicture } from '#ui/picture-grid.tsx'
import { showAppToast } from '#ui/toast.tsx'

const t = texts({
  tooMany: [(most: number) => `最多上传${most}张图片`, most => `You can add at most ${most} pictures`],
})

interface PickedPicture extends GridPicture {
  readonly file: File
  /** Where it is once it has been sent: a second try does not send it again. */
  url?: string
}

/** Pictures that go with what somebody writes, for a `PictureGrid`: they are sent with the rest. */
export class PickedPictures {
  readonly list: PickedPicture[] = []

  constructor(
    readonly scene: UploadScene,
    readonly most: number,
  ) {
    makeAutoObservable(this, { scene: false, most: false })
  }

  get hasRoom(): boolean {
    return this.list.length < this.most
  }

  async pick(): Promise<void> {
    this.add(await pickFiles({ accept: 'image/*', several: true }))
  }

  add(files: readonly File[]): void {
    const room = this.most - this.list.length
    if (files.length > room) showAppToast(t.tooMany(this.most))
    for (const file of files.slice(0, room)) {
      const address = URL.createObjectURL(file)
      this.list.push({ id: address, address, file })
    }
  }

  remove(picture: GridPicture): void {
    const index = this.list.findIndex(({ id }) => id === picture.id)
    if (index < 0) return
    this.list.splice(index, 1)
    URL.revokeObjectURL(picture.address)
  }

  /** One after another, in their order. Throws an error whose message is fit to show. */
  async upload(signal: AbortSignal): Promise<string[]> {
    const urls: string[] = []
    for (const picture of [...this.list]) urls.push(picture.url ?? (await this.uploadOne(picture, signal)))
    return urls
  }

  dispose(): void {
    for (const { address } of this.list) URL.revokeObjectURL(address)
  }

  private async uploadOne(picture: PickedPicture, signal: AbortSignal): Promise<string> {
    const show = (upload: number | undefined) =>
      runInAction(() => {
        picture.upload = upload
      })
    show(0)
    try {
      const { url } = await uploadFile(picture.file, { scene: this.scene, onProgress: show, signal })
      picture.url = url
      return url
    } finally {
      show(undefined)
    }
  }
}
