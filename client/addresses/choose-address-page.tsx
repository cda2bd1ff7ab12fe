import { observer } from 'mobx-react-lite'
import type { Address } from '#common/addresses.ts'
import { texts } from '#ui/language.ts'
import { usePage } from '#ui/navigation.tsx'
import { AddressList } from './address-list.tsx'

const t = texts({ title: ['选择收货地址', 'Choose an address'] })

export default observer(function ChooseAddressPage() {
  const page = usePage<Address>()
  return <AddressList title={t.title} onChoose={address => page.close(address)} />
})
