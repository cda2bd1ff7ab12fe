import { QrCode } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { userLink } from '#client/media/qr-codes/qr-links.ts'
import { showQrCard } from '#client/media/qr-codes/show-qr-card.tsx'
import { people } from '#im/people/people.ts'
import { session } from '#im/session.ts'
import { IconButton } from '#ui/button.tsx'
import { texts } from '#ui/language.ts'

const t = texts({
  title: ['扫码加我', 'Scan to add me'],
  saved: ['二维码已存好，去相册看看', 'Saved to your photos'],
  notSaved: [(why: string) => `保存二维码失败：${why}`, why => `Could not save the QR code: ${why}`],
})

/** Shows the QR code that other people scan to add this person. */
export const OwnQrButton = observer(function OwnQrButton() {
  const show = () => {
    const { accountId } = session
    const card = {
      link: userLink(accountId),
      name: people.nameOf(accountId),
      detail: people.numberOf(accountId),
      avatar: people.avatarOf(accountId),
      seed: accountId,
    }
    void showQrCard({ title: t.title, card, fileName: `qrcode_${Math.trunc(Date.now() / 1000)}`, saved: t.saved, notSaved: t.notSaved })
  }
  return (
    <IconButton label={t.title} onTap={show}>
      <QrCode />
    </IconButton>
  )
})
