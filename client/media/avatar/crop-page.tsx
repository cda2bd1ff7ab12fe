import 'react-easy-crop/react-easy-crop.css'
import { observer } from 'mobx-react-lite'
import { useEffect, useState } from 'react'
import Cropper, { type Area } from 'react-easy-crop'
import { cropSquare } from '#platform/pictures.ts'
import { Button } from '#ui/button.tsx'
import { texts } from '#ui/language.ts'
import { usePage } from '#ui/navigation.tsx'
import type { CropProps } from './choose-avatar.tsx'
import css from './crop-page.module.css'

const t = texts({
  cancel: ['取消', 'Cancel'],
  use: ['使用', 'Use'],
  hint: ['拖动和缩放，选出要用的部分', 'Move and zoom to choose a part'],
})

/** Pixels. Sharp on every phone, even when the avatar is opened in full screen. */
const side = 800

export default observer(function CropPage({ picture, onCut }: CropProps) {
  const page = usePage()
  const [address, setAddress] = useState<string>()
  const [crop, setCrop] = useState({ x: 0, y: 0 })
  const [zoom, setZoom] = useState(1)
  const [area, setArea] = useState<Area>()
  useEffect(() => {
    const made = URL.createObjectURL(picture)
    setAddress(made)
    return () => URL.revokeObjectURL(made)
  }, [picture])
  const use = async () => {
    if (!area) return
    const square = await cropSquare(picture, area, side)
    if (square && (await onCut(square, page.signal))) page.close()
  }
  return (
    <div className={css.page}>
      <div className={css.stage}>
        <Cropper
          image={address}
          aspect={1}
          crop={crop}
          zoom={zoom}
          onCropChange={setCrop}
          onZoomChange={setZoom}
          onCropComplete={(_, pixels) => setArea(pixels)}
          showGrid={false}
          classes={{ cropAreaClassName: css.frame }}
          disableAutomaticStylesInjection
        />
      </div>
      <p id={page.titleId}>{t.hint}</p>
      <footer>
        <button type="button" onClick={() => page.back()}>
          {t.cancel}
        </button>
        <Button disabled={!area} onTap={use}>
          {t.use}
        </Button>
      </footer>
    </div>
  )
})
