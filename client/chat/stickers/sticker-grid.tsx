import { ImageOff } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { brokenPictures } from '#ui/broken-pictures.ts'
import { useLongPress } from '#ui/long-press.ts'
import { stillVersion } from './sticker.ts'
import css from './stickers.module.css'

interface StickerGridProps<Shown> {
  /** What they have in common, for who cannot see them. */
  name: string
  stickers: readonly Shown[]
  columns: 4 | 5
  onPick: (sticker: Shown) => void
  onHold?: (sticker: Shown) => void
}

export function StickerGrid<Shown extends { id: string; imageUrl: string }>({ name, stickers, columns, onPick, onHold }: StickerGridProps<Shown>) {
  return (
    <div className={css.grid} data-columns={columns}>
      {stickers.map((sticker, index) => (
        <Cell
          key={sticker.id}
          address={stillVersion(sticker.imageUrl)}
          label={`${name} ${index + 1}`}
          onTap={() => onPick(sticker)}
          onHold={onHold && (() => onHold(sticker))}
        />
      ))}
    </div>
  )
}

interface CellProps {
  address: string
  label: string
  onTap: () => void
  onHold: (() => void) | undefined
}

const Cell = observer(function Cell({ address, label, onTap, onHold }: CellProps) {
  const hold = useLongPress(onHold)
  return (
    <button type="button" aria-label={label} {...hold} onClick={onTap}>
      {brokenPictures.has(address) ? (
        <ImageOff />
      ) : (
        <img src={address} alt="" loading="lazy" decoding="async" draggable={false} onError={() => brokenPictures.add(address)} />
      )}
    </button>
  )
})
