import { ClipboardList, Store, UserRound } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { useState } from 'react'
import { texts } from '#ui/language.ts'
import { TabPages } from '#ui/tab-pages.tsx'
import { MallOrders } from '../orders/mall-orders.tsx'
import { ProductsTab } from '../products/products-tab.tsx'
import { MallMineTab } from './mall-mine-tab.tsx'

const t = texts({
  goods: ['商城', 'Shop'],
  orders: ['订单', 'Orders'],
  mine: ['我的', 'Mine'],
})

const tabs = [
  { key: 'goods', label: () => t.goods, Icon: Store, View: ProductsTab },
  { key: 'orders', label: () => t.orders, Icon: ClipboardList, View: MallOrders },
  { key: 'mine', label: () => t.mine, Icon: UserRound, View: MallMineTab },
]

export default observer(function MallPage() {
  const [current, setCurrent] = useState('goods')
  return <TabPages tabs={tabs} current={current} onTap={({ key }) => setCurrent(key)} />
})
