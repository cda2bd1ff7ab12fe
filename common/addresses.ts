/** Where a parcel goes. What was ordered keeps it as it was. */
export interface Receiver {
  receiverName: string
  receiverMobile: string
  province: string
  city: string
  /** "" where a city has none. */
  district: string
  /** Street, house and door. */
  detailAddress: string
}

/** What people keep of it, so that they write it once. */
export interface NewAddress extends Receiver {
  /** Of the smallest region that was chosen. */
  regionCode: string
  /** At most one of an account is. */
  isDefault: boolean
}

export interface Address extends NewAddress {
  id: string
}

export const addressLimits = { ofAccount: 50, name: 30, detail: 100 } as const

export const mobileForm = /^1\d{10}$/

/** Cities that are a province of their own are named once. */
export function addressLine({ province, city, district, detailAddress }: Receiver): string {
  return `${province}${city === province ? '' : city}${district && ` ${district}`}${detailAddress}`
}

declare module '#common/backend.ts' {
  interface BackendCalls {
    /** The default one first, then the newest. */
    'GET /api/mall/addresses'(): Address[]
    'POST /api/mall/addresses'(address: NewAddress): Address
    'PUT /api/mall/addresses/:addressId'(address: NewAddress): Address
    'DELETE /api/mall/addresses/:addressId'(): void
    'PUT /api/mall/addresses/:addressId/default'(): void
  }
}
