import { Coins, Crown, Gift, Smile } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import type { ReactNode } from 'react'
import type { PrizeType } from '#common/lottery.ts'
import { Picture } from '#ui/picture.tsx'
import css from './prize-picture.module.css'

const icons: Record<PrizeType, ReactNode> = { NONE: <Smile />, COIN: <Coins />, VIP_DAYS: <Crown />, PHYSICAL: <Gift /> }

interface PrizePictureProps {
  type: PrizeType
  image?: string
  size?: number
}

/** The picture of a prize, or an icon for its type. */
export const PrizePicture = observer(function PrizePicture({ type, image, size = 44 }: PrizePictureProps) {
  const box = { width: size, height: size }
  const kind = (
    <i className={css.kind} data-type={type} style={box}>
      {icons[type]}
    </i>
  )
  return <Picture className={css.picture} style={box} src={image} fallback={kind} />
})
