import { ClipboardList, HandCoins, MapPin } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { addressesPage } from '#client/addresses/pages.ts'
import { afterSalesPage } from '#client/after-sales/pages.ts'
import { texts } from '#ui/language.ts'
import { openPage } from '#ui/navigation.tsx'
import { Page } from '#ui/page.tsx'
import { Row, RowGroup } from '#ui/rows.tsx'
import { mallOrdersPage } from '../pages.ts'

const t = texts({
  title: ['我的', 'Mine'],
  orders: ['我的订单', 'My orders'],
  afterSales: ['我的售后', 'My refund requests'],
  addresses: ['我的地址', 'My addresses'],
})

/** Leads to the person's orders, refund requests and addresses. */
export const MallMineTab = observer(function MallMineTab() {
  return (
    <Page title={t.title}>
      <RowGroup coloured>
        <Row start={<ClipboardList />} title={t.orders} onTap={() => void openPage(mallOrdersPage, {})} />
        <Row start={<HandCoins />} title={t.afterSales} onTap={() => void openPage(afterSalesPage)} />
        <Row start={<MapPin />} title={t.addresses} onTap={() => void openPage(addressesPage)} />
      </RowGroup>
    </Page>
  )
})
