import { HandCoins } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { IconButton } from '#ui/button.tsx'
import { texts } from '#ui/language.ts'
import { openPage } from '#ui/navigation.tsx'
import { afterSalesPage } from './pages.ts'

const t = texts({ records: ['售后记录', 'Refund requests'] })

/** Opens the list of refund requests, from the title bar of pages about orders. */
export const AfterSalesButton = observer(function AfterSalesButton() {
  return (
    <IconButton label={t.records} onTap={() => void openPage(afterSalesPage)}>
      <HandCoins />
    </IconButton>
  )
})
