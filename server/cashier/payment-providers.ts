import type { CashMethod, PayParams } from '#common/cashier.ts'
import type { App } from '#server/core/app.ts'
import { methods } from './methods.ts'
import type { OrderRow } from './orders.ts'
import { simulatedProvider } from './simulated-provider.ts'

/** Connects a payment provider. Calls `settle` when the provider confirms a payment. */
export interface PaymentProvider {
  /** Returns the data with which the app opens the payment. */
  start(app: App, order: OrderRow): Promise<PayParams>
  /** Repeated until it succeeds, so it must refund only once for each `key`. */
  refund(app: App, refund: { order: OrderRow; key: string; cents: number }): Promise<void>
}

/** To connect a real payment provider, replace the simulated one here. */
export const paymentProviders: Record<CashMethod, PaymentProvider> = { alipay: simulatedProvider, wechat: simulatedProvider }

/** Whether the app may confirm a simulated payment. Not on servers with an SMS gateway, because these are not just trials. */
export const trustsApp = ({ settings }: Pick<App, 'settings'>, method: CashMethod): boolean =>
  paymentProviders[method] === simulatedProvider && !settings.smsUrl

export const isOffered = (app: App, method: CashMethod): boolean =>
  methods.content(app.log)[method] && (paymentProviders[method] !== simulatedProvider || trustsApp(app, method))
