import { useLongPress } from '#ui/long-press.ts'
import css from './stickers.module.css'
import { StillSticker } from './still-sticker.tsx'

interface StickerGridProps<Shown> {
  /** Describes the stickers to screen readers. */
  name: string
  stickers: readonly Shown[]
  columns: 4 | 5
  /** Puts each sticker on a grey background, for pictures of any shape and colour. */
  hasBackground?: boolean
  onPick: (sticker: Shown) => void
  onHold?: (sticker: Shown) => void
}

export function StickerGrid<Shown extends { id: string; imageUrl: string }>(props: StickerGridProps<Shown>) {
  const { name, stickers, columns, hasBackground, onPick, onHold } = props
  return (
    <div className={css.grid} data-columns={columns} data-background={hasBackground || undefined}>
      {stickers.map((sticker, index) => (
        <Cell
          key={sticker.id}
          url={sticker.imageUrl}
          label={`${name} ${index + 1}`}
          onTap={() => onPick(sticker)}
          onHold={onHold && (() => onHold(sticker))}
        />
      ))}
    </div>
  )
}

interface CellProps {
  url: string
  label: string
  onTap: () => void
  onHold: (() => void) | undefined
}

function Cell({ url, label, onTap, onHold }: CellProps) {
  const hold = useLongPress(onHold)
  return (
    <button type="button" aria-label={label} {...hold} onClick={onTap}>
      <StillSticker url={url} />
    </button>
  )
}
