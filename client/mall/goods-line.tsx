import type { ReactNode } from 'react'
import css from './goods-line.module.css'
import { GoodsPicture } from './goods-picture.tsx'

interface GoodsLineProps {
  picture: string
  name: string
  spec: string
  /** Price of one piece or of the whole order: each page decides. */
  price?: ReactNode
  qty: number
}

/** A product with its variant and quantity, in a checkout or an order. */
export function GoodsLine({ picture, name, spec, price, qty }: GoodsLineProps) {
  return (
    <span className={css.line}>
      <GoodsPicture address={picture} />
      <span>
        <b>{name}</b>
        <small>{spec}</small>
        <span>
          {price}
          <small>x{qty}</small>
        </span>
      </span>
    </span>
  )
}
