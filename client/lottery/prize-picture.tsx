import { Coins, Crown, Gift, Smile } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import type { ReactNode } from 'react'
import type { PrizeType } from '#common/lottery.ts'
import { brokenPictures } from '#ui/broken-pictures.ts'
import css from './prize-picture.module.css'

const icons: Record<PrizeType, ReactNode> = { NONE: <Smile />, COIN: <Coins />, VIP_DAYS: <Crown />, PHYSICAL: <Gift /> }

interface PrizePictureProps {
  type: PrizeType
  image?: string
  size?: number
}

/** What was won; without a picture, what kind of thing it is. */
export const PrizePicture = observer(function PrizePicture({ type, image, size = 44 }: PrizePictureProps) {
  const box = { width: size, height: size }
  if (image && !brokenPictures.has(image))
    return <img className={css.picture} style={box} src={image} alt="" draggable={false} onError={() => brokenPictures.add(image)} />
  return (
    <i className={css.kind} data-type={type} style={box}>
      {icons[type]}
    </i>
  )
})
