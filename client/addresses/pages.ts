import type { Address } from '#common/addresses.ts'
import { definePage } from '#ui/navigation.tsx'

export const addressesPage = definePage('addresses', () => import(`./addresses-page.tsx`))

/** Closes with the address that was chosen. */
export const chooseAddressPage = definePage<Record<never, never>, Address>('choose-address', () => import(`./choose-address-page.tsx`), {
  answers: true,
})

/** Closes with the address as it was saved; without one, it adds one. */
export const addressPage = definePage<{ address?: Address }, Address>('address', () => import(`./address-page.tsx`), { answers: true })
