import { QrCode } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { teamLink } from '#client/media/qr-codes/qr-links.ts'
import { showQrCard } from '#client/media/qr-codes/show-qr-card.tsx'
import type { ChatSession } from '#im/chat-cache/chat-session.ts'
import { texts } from '#ui/language.ts'
import { Row } from '#ui/rows.tsx'

const t = texts({
  title: ['群二维码', 'Group QR code'],
  about: ['扫码加入该群聊', 'Whoever scans it can join'],
  saved: ['已保存到相册', 'Saved to your photos'],
  notSaved: [(why: string) => `保存失败：${why}`, why => `Could not save it: ${why}`],
})

/** Shows the QR code that lets other people join the team. */
export const TeamCodeRow = observer(function TeamCodeRow({ session: { target, title, team } }: { session: ChatSession }) {
  const show = () => {
    const card = { link: teamLink(target), name: title, avatar: team?.avatar ?? '', seed: target, ofTeam: true }
    void showQrCard({ title: t.title, card, fileName: `team_qr_${target}`, saved: t.saved, notSaved: t.notSaved })
  }
  return <Row start={<QrCode />} title={t.title} detail={t.about} onTap={show} />
})
