import { Heart, Smile, Trash2 } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { useEffect, useState } from 'react'
import { EmojiPane } from '#client/chat/emoji/emoji-pane.tsx'
import type { PanelProps } from '#client/chat/input-bar/panels.tsx'
import { choose } from '#ui/dialogs.tsx'
import { texts } from '#ui/language.ts'
import { PagedListView } from '#ui/paged-list.tsx'
import { type OwnSticker, ownStickers } from './own-stickers.ts'
import { createSticker, type StickerFile } from './sticker.ts'
import { StickerGrid } from './sticker-grid.tsx'
import { stickerPacks } from './sticker-packs.ts'
import css from './stickers.module.css'
import { StillSticker } from './still-sticker.tsx'

const t = texts({
  emoji: ['表情', 'Emoji'],
  own: ['自定义表情', 'Custom stickers'],
  noOwn: ['暂无自定义表情\n长按图片消息可添加', 'No custom stickers yet.\nLong-press an image message to add.'],
  remove: ['删除', 'Delete'],
})

/** The tab that was open last. It opens again in the next chat. */
let lastTab = 'emoji'

/** The panel with emoji, the user's own stickers, and the service's packs. */
export default observer(function StickerPanel({ chat }: PanelProps) {
  const [tab, setTab] = useState(lastTab)
  useEffect(() => void stickerPacks.refreshOnce(), [])
  const { packs } = stickerPacks
  const emoji = { id: 'emoji', label: t.emoji, icon: <Smile /> }
  const stickers = [
    { id: 'own', label: t.own, icon: <Heart /> },
    ...packs.map(({ id, name, iconUrl }) => ({ id, label: name, icon: <StillSticker url={iconUrl} /> })),
  ]
  const tabs = chat.session.isTextOnly ? [emoji] : [emoji, ...stickers]
  const shown = tabs.some(({ id }) => id === tab) ? tab : 'emoji'
  const pack = packs.find(({ id }) => id === shown)
  const open = (id: string) => {
    lastTab = id
    setTab(id)
  }
  const send = (file: StickerFile) => void chat.sender.send(createSticker(file))
  return (
    <div className={css.panel}>
      <div className={css.tabs} role="tablist">
        {tabs.map(({ id, label, icon }) => (
          <button type="button" key={id} role="tab" aria-label={label} aria-selected={id === shown} onClick={() => open(id)}>
            {icon}
          </button>
        ))}
      </div>
      <div key={shown} className={css.scroll}>
        {shown === 'emoji' && <EmojiPane chat={chat} />}
        {shown === 'own' && <OwnPane onPick={({ file }) => send(file)} />}
        {pack && (
          <StickerGrid
            name={pack.name}
            stickers={pack.stickers}
            columns={5}
            onPick={({ imageUrl: url, fileExt: ext, size, width, height }) => send({ url, ext, size, width, height })}
          />
        )}
      </div>
    </div>
  )
})

const OwnPane = observer(function OwnPane({ onPick }: { onPick: (sticker: OwnSticker) => void }) {
  const { collections, stickers } = ownStickers
  const offerToRemove = async (sticker: OwnSticker) => {
    if (await choose([{ value: true, label: t.remove, icon: <Trash2 />, danger: true }])) await ownStickers.remove(sticker)
  }
  return (
    <PagedListView list={collections} empty={<p className={css.none}>{t.noOwn}</p>}>
      {(_, index) =>
        index === 0 && (
          <StickerGrid
            key="all"
            name={t.own}
            stickers={stickers}
            columns={5}
            hasBackground
            onPick={onPick}
            onHold={sticker => void offerToRemove(sticker)}
          />
        )
      }
    </PagedListView>
  )
})
