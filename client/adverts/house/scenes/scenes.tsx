import type { ReactNode } from 'react'
import { lotteryPage } from '#client/lottery/pages.ts'
import { mallPage } from '#client/mall/pages.ts'
import { vipPage } from '#client/vip/pages.ts'
import type { AdvertScene } from '#common/adverts.ts'
import { session } from '#im/session.ts'
import { texts } from '#ui/language.ts'
import { openPage } from '#ui/navigation.tsx'
import { CircleScene, Sunset } from './circle-scene.tsx'
import { LotteryScene } from './lottery-scene.tsx'
import { MallScene } from './mall-scene.tsx'
import { SpiritScene } from './spirit-scene.tsx'
import { VipScene } from './vip-scene.tsx'

const t = texts({
  mall: ['Tovrel商城', 'Tovrel Mall'],
  toMall: ['去逛逛', 'Have a look'],
  vip: ['VIP会员', 'Tovrel VIP'],
  toVip: ['看看会员权益', 'See what VIPs get'],
  spirit: ['聊天精灵', 'Chat spirits'],
  toSpirit: ['去找好友聊聊', 'Write to a friend'],
  lottery: ['幸运抽奖', 'Lucky draw'],
  toLottery: ['去抽一次', 'Try your luck'],
  circle: ['社区', 'Community'],
  toCircle: ['去社区看看', 'See what is new'],
})

interface Scene {
  featureName: () => string
  /** Text of the button that calls `open`. */
  buttonText: () => string
  open: () => void
  picture: ReactNode
  /** Drawn behind the whole advert. Without it, the background is plain or a gradient. */
  background?: ReactNode
}

export const scenes: Record<AdvertScene, Scene> = {
  mall: { featureName: () => t.mall, buttonText: () => t.toMall, open: () => void openPage(mallPage), picture: <MallScene /> },
  vip: { featureName: () => t.vip, buttonText: () => t.toVip, open: () => void openPage(vipPage), picture: <VipScene /> },
  spirit: { featureName: () => t.spirit, buttonText: () => t.toSpirit, open: () => session.showTab('chats'), picture: <SpiritScene /> },
  lottery: { featureName: () => t.lottery, buttonText: () => t.toLottery, open: () => void openPage(lotteryPage), picture: <LotteryScene /> },
  circle: {
    featureName: () => t.circle,
    buttonText: () => t.toCircle,
    open: () => session.showTab('community'),
    picture: <CircleScene />,
    background: <Sunset />,
  },
}
