import { observer } from 'mobx-react-lite'
import { PictureGrid } from '#ui/picture-grid.tsx'
import type { PickedPictures } from './picked-pictures.ts'
import { openPictures } from './viewer/viewer.tsx'

interface PickedGridProps {
  pictures: PickedPictures
  /** Told where they are added, in place of how many there are. */
  room?: string
  /** None are added or taken away meanwhile. */
  isSending: boolean
  /** In place of the album. */
  onAdd?: () => unknown
}

/** The pictures that go with what somebody writes, each to be looked at and taken away. */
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
