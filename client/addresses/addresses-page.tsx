import { observer } from 'mobx-react-lite'
import { texts } from '#ui/language.ts'
import { AddressList } from './address-list.tsx'

const t = texts({ title: ['收货地址', 'Delivery addresses'] })

export default observer(function AddressesPage() {
  return <AddressList title={t.title} />
})
