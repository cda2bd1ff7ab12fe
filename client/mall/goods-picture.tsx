import { Package } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { Picture } from '#ui/picture.tsx'
import css from './goods-picture.module.css'

/** The picture of a product. The parent element sets its size. */
export const GoodsPicture = observer(function GoodsPicture({ address }: { address: string }) {
  return (
    <i className={css.picture}>
      <Picture src={address} fallback={<Package />} />
    </i>
  )
})
