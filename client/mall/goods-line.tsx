import type { ReactNode } from 'react'
import css from './goods-line.module.css'

interface GoodsLineProps {
  picture: string
  name: string
  spec: string
  /** Of one piece, or of all. */
  price: ReactNode
  qty: number
}

/** What somebody buys, in a checkout or an order. */
export function GoodsLine({ picture, name, spec, price, qty }: GoodsLineProps) {
  return (
    <span className={css.line}>
      <img src={picture} alt="" />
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
