import { AtSign, Download, Eye, MessageCircle, Share2, UsersRound } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import type { CirclePost } from '#common/circle.ts'
import { Chip, Chips } from '#ui/chip.tsx'
import { texts } from '#ui/language.ts'
import { openOverlay } from '#ui/navigation.tsx'
import { Row } from '#ui/rows.tsx'
import { SheetFrame } from '#ui/sheet-frame.tsx'
import css from './sheets.module.css'

const t = texts({
  title: ['权限说明', 'Who can do what'],
  about: ['发布权限只有发布者本人可见', 'Only you see this'],
  see: ['谁能看到', 'Who can see it'],
  SQUARE: ['推荐展示', 'For everybody'],
  HOMEPAGE: ['主页展示', 'On my page'],
  FRIENDS: ['只给好友看', 'For friends'],
  SECRET: ['不公开', 'Only for me'],
  comment: ['谁可以评论', 'Comments'],
  commentALL: ['谁都能评论', 'Everybody comments'],
  commentFRIENDS: ['只让好友评论', 'Friends comment'],
  commentNONE: ['不能评论', 'No comments'],
  save: ['保存到本地', 'Saving'],
  canSave: ['可以保存', 'Allowed'],
  cannotSave: ['不可保存', 'No saving'],
  share: ['分享这条动态', 'Sharing'],
  canShare: ['可以转发', 'Allowed'],
  cannotShare: ['不可转发', 'No sharing'],
  team: ['绑定群聊', 'Group'],
  hasTeam: ['已绑定群聊', 'Linked'],
  friends: ['提到好友', 'Friends mentioned'],
  mentioned: [(count: number) => `提到了 ${count} 位好友`, count => `${count}`],
})

/** Shows the author who may see, comment on, save and share their post. */
export async function openPermissions(post: CirclePost): Promise<void> {
  await openOverlay('sheet', <PermissionsSheet post={post} />)
}

const PermissionsSheet = observer(function PermissionsSheet({ post }: { post: CirclePost }) {
  const { visibility, commentPerm, forbidDownload, forbidShare, teamId, mentionAccounts } = post
  const comments = t[`comment${commentPerm}`]
  const marks = [
    t[visibility],
    comments,
    ...(forbidDownload ? [t.cannotSave] : []),
    ...(forbidShare ? [t.cannotShare] : []),
    ...(teamId ? [t.team] : []),
    ...(mentionAccounts.length > 0 ? [t.friends] : []),
  ]
  return (
    <SheetFrame title={t.title}>
      <p className={css.note}>{t.about}</p>
      <Chips>
        {marks.map(mark => (
          <Chip key={mark}>{mark}</Chip>
        ))}
      </Chips>
      <div className={css.rows}>
        <Row start={<Eye />} title={t.see} end={t[visibility]} />
        <Row start={<MessageCircle />} title={t.comment} end={comments} />
        <Row start={<Download />} title={t.save} end={forbidDownload ? <b>{t.cannotSave}</b> : t.canSave} />
        <Row start={<Share2 />} title={t.share} end={forbidShare ? <b>{t.cannotShare}</b> : t.canShare} />
        {teamId && <Row start={<UsersRound />} title={t.team} end={t.hasTeam} />}
        {mentionAccounts.length > 0 && <Row start={<AtSign />} title={t.friends} end={t.mentioned(mentionAccounts.length)} />}
      </div>
    </SheetFrame>
  )
})
