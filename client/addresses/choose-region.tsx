import type { NewAddress } from '#common/addresses.ts'
import { lazyPart, openOverlay } from '#ui/navigation.tsx'

export type Region = Pick<NewAddress, 'province' | 'city' | 'district' | 'regionCode'>

/** The regions are many: they come with the sheet. */
const RegionSheet = lazyPart<{ regionCode: string }>(() => import('./region-sheet.tsx'))

/** Province, city and district; the wheels stand where somebody chose before. */
export const chooseRegion = (regionCode = ''): Promise<Region | undefined> => openOverlay<Region>('sheet', <RegionSheet regionCode={regionCode} />)
