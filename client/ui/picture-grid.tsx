import { Check, Clock, Play, Plus, RotateCw, Video, X } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { texts } from './language.ts'
import css from './picture-grid.module.css'
import { Progress } from './progress.tsx'

const t = texts({
  picture: [(number: number) => `图片 ${number}`, number => `Picture ${number}`],
  video: ['视频', 'Video'],
  remove: [(number: number) => `移除图片 ${number}`, number => `Remove picture ${number}`],
  add: ['添加图片', 'Add pictures'],
})

export interface GridPicture {
  id: string
  /** For videos, the address of the first frame. "" if the browser could not draw one. */
  address: string
  isVideo?: boolean
  /** State of the upload. A number is its progress, from 0 to 1. */
  upload?: 'waiting' | 'failed' | 'done' | number
}

interface PictureGridProps<Picture> {
  pictures: readonly Picture[]
  /** Opens the picture, or retries a failed upload. */
  onTap: (picture: Picture) => void
  onRemove?: (picture: Picture) => void
  /** Missing if the maximum number is reached. */
  onAdd?: () => void
  /** Text on the button for adding, such as the maximum number. */
  room?: string
}

/** Chosen pictures and videos in three columns, each with the state of its upload. */
export const PictureGrid = observer(function PictureGrid<Picture extends GridPicture>(props: PictureGridProps<Picture>) {
  const { pictures, onTap, onRemove, onAdd, room } = props
  return (
    <div className={css.grid}>
      {pictures.map((picture, index) => (
        <div key={picture.id}>
          <button type="button" aria-label={picture.isVideo ? t.video : t.picture(index + 1)} onClick={() => onTap(picture)}>
            {picture.address && <img src={picture.address} alt="" />}
            <State picture={picture} />
          </button>
          {onRemove && (
            <button type="button" className={css.remove} aria-label={t.remove(index + 1)} onClick={() => onRemove(picture)}>
              <X />
            </button>
          )}
        </div>
      ))}
      {onAdd && (
        <button type="button" className={css.add} aria-label={t.add} onClick={onAdd}>
          <Plus />
          {room && <small>{room}</small>}
        </button>
      )}
    </div>
  )
})

const State = observer(function State({ picture: { address, isVideo, upload } }: { picture: GridPicture }) {
  if (typeof upload === 'number') return <Progress fraction={upload} />
  if (upload === 'waiting') return <Clock />
  if (upload === 'failed') return <RotateCw />
  return (
    <>
      {isVideo && (address ? <Play /> : <Video />)}
      {upload === 'done' && (
        <i className={css.done}>
          <Check />
        </i>
      )}
    </>
  )
})
