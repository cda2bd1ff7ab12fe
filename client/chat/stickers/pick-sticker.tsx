import { RotateCw, Smile, X } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { useEffect, useState } from 'react'
import { Button, IconButton } from '#ui/button.tsx'
import { texts } from '#ui/language.ts'
import { openOverlay, usePage } from '#ui/navigation.tsx'
import { Empty, PageLoading } from '#ui/page-states.tsx'
import { SheetFrame } from '#ui/sheet-frame.tsx'
import { StickerGrid } from './sticker-grid.tsx'
import { type Sticker, stickerPacks } from './sticker-packs.ts'
import css from './stickers.module.css'
import { StillSticker } from './still-sticker.tsx'

const t = texts({
  title: ['表情包', 'Stickers'],
  refresh: ['刷新', 'Refresh'],
  close: ['关闭', 'Close'],
  none: ['暂无可用表情', 'No stickers available'],
  reload: ['重新加载', 'Reload'],
  unnamed: ['表情', 'Stickers'],
})

/** Lets the user choose a sticker from the service's packs. `undefined` if none was chosen. */
export const pickSticker = (): Promise<Sticker | undefined> => openOverlay('sheet', <StickerSheet />)

const StickerSheet = observer(function StickerSheet() {
  const sheet = usePage<Sticker>()
  const [packId, setPackId] = useState<string>()
  const { packs, isLoading } = stickerPacks
  useEffect(() => void stickerPacks.load(), [])

  const shown = packs.find(({ id }) => id === packId) ?? packs[0]
  const buttons = (
    <>
      <IconButton label={t.refresh} disabled={isLoading} onTap={() => void stickerPacks.load(true)}>
        <RotateCw />
      </IconButton>
      <IconButton label={t.close} onTap={() => sheet.back()}>
        <X />
      </IconButton>
    </>
  )
  return (
    <SheetFrame title={t.title} end={buttons} fixed="half">
      <div className={css.sheet}>
        {isLoading && <PageLoading />}
        {!isLoading && !shown && (
          <Empty icon={<Smile />} text={t.none}>
            <Button look="soft" onTap={() => void stickerPacks.load(true)}>
              {t.reload}
            </Button>
          </Empty>
        )}
        {!isLoading && shown && (
          <>
            <div className={css.packs} role="tablist">
              {packs.map(({ id, name, iconUrl }) => (
                <button type="button" key={id} role="tab" aria-selected={id === shown.id} onClick={() => setPackId(id)}>
                  {iconUrl && <StillSticker url={iconUrl} />}
                  {name || t.unnamed}
                </button>
              ))}
            </div>
            <div className={css.scroll}>
              <StickerGrid name={shown.name} stickers={shown.stickers} columns={4} hasBackground onPick={sticker => sheet.close(sticker)} />
            </div>
          </>
        )}
      </div>
    </SheetFrame>
  )
})
