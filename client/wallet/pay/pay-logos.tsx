import { MessageCircle, Wallet } from 'lucide-react'
import type { ReactNode } from 'react'
import type { PayMethod } from '#common/cashier.ts'
import css from './pay-logos.module.css'

/** The coin of Pevo, the app's own currency. */
export function PevoCoin({ size = 26 }: { size?: number }) {
  return (
    <svg width={size} viewBox="0 0 48 48" aria-hidden="true">
      <circle cx="24" cy="24" r="23" fill="#f5a524" />
      <circle cx="24" cy="24" r="18.5" fill="#ffc956" />
      <path d="M16 15h16q4 0 4 4v9q0 4-4 4h-9l-6 5v-5h-1q-4 0-4-4v-9q0-4 4-4z" fill="#fff" />
    </svg>
  )
}

const logo = (method: PayMethod, icon: ReactNode) => (
  <span className={css.logo} data-method={method}>
    {icon}
  </span>
)

export const payLogos: Record<PayMethod, ReactNode> = {
  coin: logo('coin', <PevoCoin />),
  alipay: logo('alipay', <Wallet />),
  wechat: logo('wechat', <MessageCircle />),
}
