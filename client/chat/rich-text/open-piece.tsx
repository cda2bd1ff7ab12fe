import { Copy, Phone } from 'lucide-react'
import { openWebsite } from '#client/websites/open-website.ts'
import { openLink } from '#platform/links.ts'
import { copyToClipboard } from '#ui/copy.ts'
import { choose, confirm } from '#ui/dialogs.tsx'
import { texts } from '#ui/language.ts'
import { normaliseUrl } from './links.ts'
import css from './rich-text.module.css'

const t = texts({
  title: ['打开外部链接', 'Open external link'],
  warning: ['即将打开外部网络链接，请注意网络安全：', 'You are about to open an external link. Stay safe:'],
  strangers: ['不要轻信陌生链接', 'Do not trust links from strangers'],
  fraud: ['警惕钓鱼网站和诈骗信息', 'Beware of phishing and scams'],
  privacy: ['保护好个人隐私和财产安全', 'Protect your privacy and property'],
  go: ['继续访问', 'Continue'],
  cancel: ['取消', 'Cancel'],
  phone: [(number: string) => `${number}可能是一个电话号码，你可以`, number => `${number} Maybe a phone number,you can`],
  call: ['呼叫', 'Call'],
  copy: ['复制号码', 'Copy Number'],
})

/** Shows the full address of a link, and asks before opening it, since strangers may have sent it. */
export async function confirmExternalLink(text: string, title?: string): Promise<void> {
  const url = normaliseUrl(text)
  const warning = (
    <div className={css.warning}>
      {t.warning}
      <ul>
        <li>{t.strangers}</li>
        <li>{t.fraud}</li>
        <li>{t.privacy}</li>
      </ul>
      <div className={css.address}>{url}</div>
    </div>
  )
  if (await confirm({ title: t.title, text: warning, ok: t.go, cancel: t.cancel })) await openWebsite(url, title)
}

export async function openPhoneNumber(text: string): Promise<void> {
  const number = text.replace(/[^\d+]/g, '')
  const choice = await choose(
    [
      { value: 'call', label: t.call, icon: <Phone /> },
      { value: 'copy', label: t.copy, icon: <Copy /> },
    ],
    t.phone(text),
  )
  if (choice === 'call') openLink(`tel:${number}`)
  if (choice === 'copy') await copyToClipboard(number)
}
