import { formatChinaTime } from '#common/china-time.ts'
import { type FulfillStatus, fulfillHints } from '#common/lottery.ts'
import { inLanguage, type Language, type Text } from '#common/text.ts'
import type { Tx } from '#server/core/database.ts'
import { changeMessage } from '#server/im/changes.ts'
import { sendNotice } from '#server/im/notices.ts'

interface PrizeCard {
  drawId: string
  name: Text
  picture: string
  stage: 'win' | 'remind'
  /** Deadline for entering the address. */
  until: number
}

const titles: Record<PrizeCard['stage'], Text> = {
  win: ['恭喜获得实物奖品！', 'You have won!'],
  remind: ['你的奖品还在等收货地址', 'Your prize still waits for an address'],
}

const text = (text: string, style: object) => ({ type: 'text', text, style })

function noticeOf({ drawId, name, picture, stage, until }: PrizeCard, say: (text: Text) => string) {
  const title = say(titles[stage])
  const time = formatChinaTime(until).slice(0, 16)
  const body = say([
    `请在北京时间 ${time} 前填写收货地址，逾期将收回奖品`,
    `Please say where to send it before ${time} Beijing time, or it is taken back`,
  ])
  const words = [
    text('{{title}}', { fontSize: 14, fontWeight: 6 }),
    text('{{name}}', { fontSize: 14 }),
    text('{{body}}', { fontSize: 12, color: '#4D5B71' }),
  ]
  const image = { type: 'image', src: '{{picture}}', style: { width: 56, height: 56, objectFit: 'contain' } }
  const root = {
    type: 'row',
    style: { padding: 14, gap: 12, align: 'center' },
    children: [...(picture ? [image] : []), { type: 'column', style: { flex: 1, gap: 4 }, children: words }],
  }
  const fulfillStatus: FulfillStatus = 'WAIT_ADDRESS'
  const data = { title, name: say(name), body, picture, stage, drawIds: [drawId], fulfillStatus }
  return { title, bizType: 'lottery_physical', action: 'fill_address', card: { root, data } }
}

/** Sends the winner a message that asks for a delivery address. Returns the message's id. */
export const requestAddress = (tx: Tx, accountId: string, card: PrizeCard): Promise<string> => sendNotice(tx, accountId, say => noticeOf(card, say))

/** Updates a sent message to the prize's new status. It then no longer asks for an address. */
export async function updateStatusInMessage(tx: Tx, messageId: string, fulfillStatus: FulfillStatus, language: Language): Promise<void> {
  const title = inLanguage(titles.win, language)
  const body = inLanguage(fulfillHints[fulfillStatus], language)
  await changeMessage(tx, messageId, ({ attachment }) => {
    const { card, ...notice } = attachment as { type: string } & ReturnType<typeof noticeOf>
    return { text: title, attachment: { ...notice, title, card: { ...card, data: { ...card.data, title, body, fulfillStatus } } } }
  })
}
