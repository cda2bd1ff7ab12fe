import type { Address } from '#common/addresses.ts'
import { definePage } from '#ui/navigation.tsx'

export const addressesPage = definePage('addresses', () => import(`./addresses-page.tsx`))

/** `openPage` resolves to the chosen address. */
export const chooseAddressPage = definePage<Record<never, never>, Address>('choose-address', () => import(`./choose-address-page.tsx`), {
  hasResult: true,
})

/** Edits an address, or adds one if none is given. `openPage` resolves to the saved address. */
export const addressPage = definePage<{ address?: Address }, Address>('address', () => import(`./address-page.tsx`), { hasResult: true })
