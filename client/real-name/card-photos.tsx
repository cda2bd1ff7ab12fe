import { Camera, RotateCw } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import type { PickedPictures } from '#client/media/picked-pictures.ts'
import css from './card-photos.module.css'

interface Side {
  label: string
  caption?: string
  photo: PickedPictures
}

/** Photos of both sides of an identity card. A tap on a photo replaces it. */
export function CardPhotos({ front, back }: { front: Side; back: Side }) {
  return (
    <div className={css.photos}>
      <Photo {...front} />
      <Photo {...back} />
    </div>
  )
}

const Photo = observer(function Photo({ label, caption, photo }: Side) {
  const [chosen] = photo.list
  return (
    <button type="button" aria-label={label} onClick={() => void photo.replacePicture()}>
      {chosen ? (
        <>
          <img src={chosen.address} alt="" />
          <RotateCw />
        </>
      ) : (
        <>
          <Camera />
          {label}
          {caption && <small>{caption}</small>}
        </>
      )}
    </button>
  )
})
