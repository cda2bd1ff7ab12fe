import { Camera, Image } from 'lucide-react'
import type { ReactNode } from 'react'
import { pickFiles } from '#platform/pick-files.ts'
import { toJpeg } from '#platform/pictures.ts'
import { choose } from '#ui/dialogs.tsx'
import { texts } from '#ui/language.ts'
import { definePage, openPage } from '#ui/navigation.tsx'
import { showAppToast } from '#ui/toast.tsx'

const t = texts({
  takePhoto: ['拍照', 'Take photo'],
  choosePhoto: ['选择照片', 'Choose photo'],
  unreadable: ['这张图片打不开，请换一张', 'This picture cannot be opened. Please choose another one.'],
})

export interface CropProps {
  picture: Blob
  /** Takes the part that was chosen; the page stays open until that is true. Whoever goes back meanwhile, which `signal` tells, has thought better of it. */
  onCut: (square: Blob, signal: AbortSignal) => Promise<boolean>
}

const cropPage = definePage<CropProps>('crop', () => import(`./crop-page.tsx`))

/** Another place that a picture may come from, ready to be used. */
interface OtherSource {
  label: string
  icon: ReactNode
  pick: () => Promise<Blob | undefined>
}

/** For people and teams: a picture from the camera or the album, of which the person chooses a square. */
export async function chooseAvatar(onCut: CropProps['onCut'], other?: OtherSource): Promise<void> {
  const source = await choose([
    { value: 'camera', label: t.takePhoto, icon: <Camera /> },
    { value: 'album', label: t.choosePhoto, icon: <Image /> },
    ...(other ? [{ value: 'other', ...other }] : []),
  ])
  if (!source) return
  if (other && source === 'other') {
    const ready = await other.pick()
    if (ready) await onCut(ready)
    return
  }
  const [file] = await pickFiles({ accept: 'image/*', camera: source === 'camera' })
  if (!file) return
  const picture = await toJpeg(file)
  if (picture) await openPage(cropPage, { picture, onCut })
  else showAppToast(t.unreadable)
}
