import { texts } from '#ui/language.ts'

export const methodNames = texts({
  coin: ['Pevo支付', 'Pevo'],
  alipay: ['支付宝支付', 'Alipay'],
  wechat: ['微信支付', 'WeChat Pay'],
})
