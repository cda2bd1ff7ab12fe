import type { NewAddress } from '#common/addresses.ts'
import { lazyPart, openOverlay } from '#ui/navigation.tsx'

export type Region = Pick<NewAddress, 'province' | 'city' | 'district' | 'regionCode'>

/** Loaded on demand, because the list of all regions is large. */
const RegionSheet = lazyPart<{ regionCode: string }>(() => import('./region-sheet.tsx'))

/** Asks the person for a province, city and district. The wheels start at `regionCode`. */
export const chooseRegion = (regionCode = ''): Promise<Region | undefined> => openOverlay<Region>('sheet', <RegionSheet regionCode={regionCode} />)
