import type { LotteryRecord } from '#common/lottery.ts'
import { definePage } from '#ui/navigation.tsx'

export const lotteryPage = definePage('lottery', () => import(`./lottery-page.tsx`))
export const drawsPage = definePage('lottery-draws', () => import(`./draws-page.tsx`))
export const prizePage = definePage<{ drawId: string; draw?: LotteryRecord }>('lottery-prize', () => import(`./prize-page.tsx`))

export const prizeAddressPage = definePage<{ drawId: string }>('prize-address', () => import(`./prize-address-page.tsx`))
