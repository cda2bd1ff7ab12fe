import { observer } from 'mobx-react-lite'
import { PictureGrid } from '#ui/picture-grid.tsx'
import type { PickedPictures } from './picked-pictures.ts'
import { openPictures } from './viewer/viewer.tsx'

interface PickedGridProps {
  pictures: PickedPictures
  /** Text on the button for adding. Default: the number of pictures and the maximum. */
  room?: string
  /** While the form is being sent, pictures cannot be added or removed. */
  isSending: boolean
  /** Called by the button for adding. By default, the album opens. */
  onAdd?: () => unknown
}

/** Pictures attached to a form. The person can open, add and remove them. */
export const PickedGrid = observer(function PickedGrid({ pictures, room, isSending, onAdd = () => pictures.pick() }: PickedGridProps) {
  const { list, most, hasRoom } = pictures
  return (
    <PictureGrid
      pictures={list}
      onTap={({ id }) =>
        void openPictures(
          list.map(({ address }) => ({ url: address })),
          list.findIndex(picture => picture.id === id),
        )
      }
      onRemove={isSending ? undefined : picture => pictures.remove(picture)}
      onAdd={hasRoom && !isSending ? () => void onAdd() : undefined}
      room={room ?? `${list.length}/${most}`}
    />
  )
})
