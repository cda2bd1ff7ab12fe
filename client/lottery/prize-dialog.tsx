import { observer } from 'mobx-react-lite'
import type { LotteryRecord, PrizeType } from '#common/lottery.ts'
import { DialogFrame } from '#ui/dialogs.tsx'
import { texts } from '#ui/language.ts'
import { openOverlay, openPage, usePage } from '#ui/navigation.tsx'
import { prizeAddressPage } from './pages.ts'
import css from './prize-dialog.module.css'
import { PrizePicture } from './prize-picture.tsx'

const t = texts({
  won: ['恭喜中奖！', 'You have won!'],
  wonGoods: ['恭喜获得实物奖品！', 'You have won something!'],
  lost: ['差一点点', 'So close'],
  coins: [
    (coins: number, balance: number) => `获得 ${coins} Pevo\n余额 ${balance} Pevo`,
    (coins, balance) => `${coins} Pevo for you\nYou have ${balance} now`,
  ],
  days: [(days: number) => `获得 VIP ${days} 天，已自动延长`, days => `${days === 1 ? 'A day' : `${days} days`} of VIP for you, from now on`],
  goods: [
    (name: string) => `【${name}】需要邮寄给你\n可到抽奖记录中填写收货地址`,
    name => `${name}: it comes by parcel.\nTell us where to send it, now or in your draws.`,
  ],
  nothing: ['好运马上来，再试一次吧', 'Your luck is on its way. Try again!'],
  take: ['开心收下', 'Thank you'],
  ok: ['好的', 'OK'],
  address: ['填写收货地址', 'Address'],
})

/** Shows the result of a draw. If a parcel has to be sent, the person can enter an address. */
export async function showPrize(draw: LotteryRecord): Promise<void> {
  const givesAddress = await openOverlay<boolean>('dialog', <PrizeDialog draw={draw} />)
  if (givesAddress) await openPage(prizeAddressPage, { drawId: draw.drawId })
}

const PrizeDialog = observer(function PrizeDialog({ draw }: { draw: LotteryRecord }) {
  const dialog = usePage<boolean>()
  const { prizeType, prizeName, prizeImage, coinAmount, vipDays, balanceAfter } = draw
  const isGoods = prizeType === 'PHYSICAL'
  const titles: Record<PrizeType, string> = { COIN: t.won, VIP_DAYS: t.won, PHYSICAL: t.wonGoods, NONE: t.lost }
  const words: Record<PrizeType, string> = {
    COIN: t.coins(coinAmount, balanceAfter),
    VIP_DAYS: t.days(vipDays),
    PHYSICAL: t.goods(prizeName),
    NONE: t.nothing,
  }
  return (
    <DialogFrame
      ok={isGoods ? t.address : prizeType === 'NONE' ? t.ok : t.take}
      cancel={isGoods ? t.take : ''}
      onOk={() => dialog.close(isGoods)}
      onCancel={() => dialog.close(false)}
    >
      <div id={dialog.titleId} className={css.prize}>
        <PrizePicture type={prizeType} image={prizeImage} size={96} />
        <h2>{titles[prizeType]}</h2>
        <p>{words[prizeType]}</p>
      </div>
    </DialogFrame>
  )
})
