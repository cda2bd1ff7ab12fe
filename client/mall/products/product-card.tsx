import { observer } from 'mobx-react-lite'
import type { MallProduct } from '#common/mall.ts'
import { texts } from '#ui/language.ts'
import { openPage } from '#ui/navigation.tsx'
import { GoodsPicture } from '../goods-picture.tsx'
import { productPage } from '../pages.ts'
import { PevoTag, Price } from '../price.tsx'
import css from './product-card.module.css'

const t = texts({ sold: [(count: number) => `已售 ${count}`, count => `${count} sold`] })

export const ProductCard = observer(function ProductCard({ product }: { product: MallProduct }) {
  const { id, name, mainImage, minPriceCents, minPriceCoins, salesCount } = product
  return (
    <button type="button" className={css.card} onClick={() => void openPage(productPage, { productId: id })}>
      <GoodsPicture address={mainImage} />
      <span className={css.name}>{name}</span>
      <span className={css.cost}>
        <Price cents={minPriceCents} />
        {minPriceCoins > 0 && <PevoTag>{`${minPriceCoins}Pevo`}</PevoTag>}
      </span>
      <small>{t.sold(salesCount)}</small>
    </button>
  )
})
