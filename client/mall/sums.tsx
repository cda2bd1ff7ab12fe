import { observer } from 'mobx-react-lite'
import type { ReactNode } from 'react'
import { texts } from '#ui/language.ts'
import { Price } from './price.tsx'
import css from './sums.module.css'

const t = texts({
  goods: ['商品金额', 'Goods'],
  freight: ['运费', 'Delivery'],
})

interface SumsProps {
  /** Price of the goods. */
  cents: number
  freightTip: string
  label: string
  sum: ReactNode
}

/** The price of the goods, the freight, and the total. The freight is always free. */
export const Sums = observer(function Sums({ cents, freightTip, label, sum }: SumsProps) {
  return (
    <dl className={css.sums}>
      <div>
        <dt>{t.goods}</dt>
        <dd>
          <Price cents={cents} />
        </dd>
      </div>
      <div>
        <dt>{t.freight}</dt>
        <dd>
          ¥0.00　<small>{freightTip}</small>
        </dd>
      </div>
      <div>
        <dt>{label}</dt>
        <dd>{sum}</dd>
      </div>
    </dl>
  )
})
