import { Camera, Image } from 'lucide-react'
import type { ReactNode } from 'react'
import { uploadFile } from '#net/uploads.ts'
import { pickFiles } from '#platform/pick-files.ts'
import { toJpeg } from '#platform/pictures.ts'
import { choose } from '#ui/dialogs.tsx'
import { texts } from '#ui/language.ts'
import { readableMessage } from '#ui/loaded.tsx'
import { definePage, openPage } from '#ui/navigation.tsx'
import { showAppToast } from '#ui/toast.tsx'

const t = texts({
  takePhoto: ['拍照', 'Take photo'],
  choosePhoto: ['选择照片', 'Choose photo'],
  notUploaded: [(reason: string) => `头像上传失败：${reason}`, reason => `The avatar could not be uploaded: ${reason}`],
  unreadable: ['这张图片打不开，请换一张', 'This picture cannot be opened. Please choose another one.'],
})

export interface CropProps {
  picture: Blob
  /** Receives the chosen part of the photo. The page closes if this returns true. `signal` is aborted if the person goes back. */
  onCut: (square: Blob, signal: AbortSignal) => Promise<boolean>
}

const cropPage = definePage<CropProps>('crop', () => import(`./crop-page.tsx`))

/** A source of avatars beside camera and album, such as drawn icons for teams. They are not cropped. */
interface OtherSource {
  label: string
  icon: ReactNode
  pick: () => Promise<Blob | undefined>
}

/**
 * Lets the person choose a new avatar for themselves or for a team: a square part of a photo, which is then uploaded. `save`
 * gets its address, and returns whether it was saved.
 */
export async function chooseAvatar(save: (avatar: string) => Promise<boolean>, other?: OtherSource): Promise<void> {
  const upload = async (picture: Blob, signal?: AbortSignal) => {
    try {
      const { url } = await uploadFile(picture, { scene: 'avatar', name: picture.type.replace('image/', 'avatar.'), signal })
      return !signal?.aborted && (await save(url))
    } catch (error) {
      if (!signal?.aborted) showAppToast(t.notUploaded(readableMessage(error)))
      return false
    }
  }
  const source = await choose([
    { value: 'camera', label: t.takePhoto, icon: <Camera /> },
    { value: 'album', label: t.choosePhoto, icon: <Image /> },
    ...(other ? [{ value: 'other', ...other }] : []),
  ])
  if (!source) return
  if (other && source === 'other') {
    const ready = await other.pick()
    if (ready) await upload(ready)
    return
  }
  const [file] = await pickFiles({ accept: 'image/*', camera: source === 'camera' })
  if (!file) return
  const picture = await toJpeg(file)
  if (picture) await openPage(cropPage, { picture, onCut: upload })
  else showAppToast(t.unreadable)
}
