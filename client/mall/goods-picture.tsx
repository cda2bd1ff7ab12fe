import { Package } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { brokenPictures } from '#ui/broken-pictures.ts'
import css from './goods-picture.module.css'

/** Of something that is for sale. How large it is, its place says. */
export const GoodsPicture = observer(function GoodsPicture({ address }: { address: string }) {
  return (
    <i className={css.picture}>
      {!address || brokenPictures.has(address) ? <Package /> : <img src={address} alt="" onError={() => brokenPictures.add(address)} />}
    </i>
  )
})
