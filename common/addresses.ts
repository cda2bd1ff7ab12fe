/** A delivery address. Each order keeps its own copy. */
export interface Receiver {
  receiverName: string
  receiverMobile: string
  province: string
  city: string
  /** "" for cities without districts. */
  district: string
  /** Street, house and door number. */
  detailAddress: string
}

/** An entry of the account's address book. */
export interface NewAddress extends Receiver {
  /** Official code of the district, or of the city if it has no districts. */
  regionCode: string
  /** True for at most one address of an account. */
  isDefault: boolean
}

export interface Address extends NewAddress {
  id: string
}

export const addressLimits = { ofAccount: 50, name: 30, detail: 100 } as const

export const mobileForm = /^1\d{10}$/

/** Formats an address in one line. Names cities such as Beijing only once, because they are their own province. */
export function addressLine({ province, city, district, detailAddress }: Receiver): string {
  return `${province}${city === province ? '' : city}${district && ` ${district}`}${detailAddress}`
}

declare module '#common/backend.ts' {
  interface BackendCalls {
    /** The default address first, then the newest. */
    'GET /api/mall/addresses'(): Address[]
    'POST /api/mall/addresses'(address: NewAddress): Address
    'PUT /api/mall/addresses/:addressId'(address: NewAddress): Address
    'DELETE /api/mall/addresses/:addressId'(): void
    'PUT /api/mall/addresses/:addressId/default'(): void
  }
}
