import { observer } from 'mobx-react-lite'
import { openOverlay, usePage } from '#ui/navigation.tsx'
import { SheetFrame } from '#ui/sheet-frame.tsx'
import css from './team-info.module.css'

/** Ready-made avatars for teams: an emoji, and the two colours behind it. */
const icons = [
  ['🏔️', '#7dd3fc', '#2f7be8'],
  ['⚽️', '#86efac', '#16855a'],
  ['📚', '#fde68a', '#f59e0b'],
  ['🍜', '#fecaca', '#f87171'],
  ['🎮', '#ddd6fe', '#8250e6'],
  ['🎵', '#fbcfe8', '#ec4899'],
  ['🏠', '#fed7aa', '#f97316'],
  ['💼', '#cbd5e1', '#4d5b71'],
] as const

type Icon = (typeof icons)[number]

/** Lets the person choose a ready-made avatar, and returns it as an image. */
export async function chooseDrawnIcon(title: string): Promise<Blob | undefined> {
  const icon = await openOverlay<Icon>('sheet', <IconSheet title={title} />)
  return icon && draw(icon)
}

const IconSheet = observer(function IconSheet({ title }: { title: string }) {
  const sheet = usePage<Icon>()
  return (
    <SheetFrame title={title}>
      <div className={css.icons}>
        {icons.map(icon => {
          const [emoji, from, to] = icon
          return (
            <button type="button" key={emoji} style={{ background: `linear-gradient(135deg, ${from}, ${to})` }} onClick={() => sheet.close(icon)}>
              {emoji}
            </button>
          )
        })}
      </div>
    </SheetFrame>
  )
})

const side = 320

async function draw([sign, from, to]: Icon): Promise<Blob | undefined> {
  const canvas = document.createElement('canvas')
  canvas.width = side
  canvas.height = side
  const context = canvas.getContext('2d')
  if (!context) return undefined
  const ground = context.createLinearGradient(0, 0, side, side)
  ground.addColorStop(0, from)
  ground.addColorStop(1, to)
  context.fillStyle = ground
  context.fillRect(0, 0, side, side)
  context.font = `${side / 2}px ${getComputedStyle(document.documentElement).getPropertyValue('--emoji-font')}`
  context.textAlign = 'center'
  context.textBaseline = 'middle'
  // Emoji are drawn slightly above the middle, so this moves them down.
  context.fillText(sign, side / 2, side * 0.53)
  return new Promise(resolve => canvas.toBlob(picture => resolve(picture ?? undefined), 'image/png'))
}
