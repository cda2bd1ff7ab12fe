import { Bell } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { unreadNotices } from '#client/circle/home/unread-notices.ts'
import { postPage } from '#client/circle/pages.ts'
import type { CircleNotice } from '#common/circle-comments.ts'
import { people } from '#im/people/people.ts'
import { PersonAvatar } from '#im/people/person-avatar.tsx'
import { Button } from '#ui/button.tsx'
import { texts } from '#ui/language.ts'
import { openPage, usePageModel } from '#ui/navigation.tsx'
import { Page } from '#ui/page.tsx'
import { Empty } from '#ui/page-states.tsx'
import { PagedListView } from '#ui/paged-list.tsx'
import { PullToRefresh } from '#ui/pull-to-refresh.tsx'
import { formatAge } from '#ui/time.ts'
import { Notices, noticeText } from './notices.ts'
import css from './notices-page.module.css'

const t = texts({
  title: ['通知中心', 'Notifications'],
  readAll: ['一键已读', 'Mark all read'],
  none: ['还没有通知', 'No notifications yet'],
  pull: ['下拉可以刷新', 'Pull down to refresh'],
})

export default observer(function NoticesPage() {
  const notices = usePageModel(() => new Notices())
  const { list } = notices
  return (
    <Page
      title={t.title}
      background="white"
      actions={
        unreadNotices.unread > 0 && (
          <Button look="plain" onTap={() => void notices.readAll()}>
            {t.readAll}
          </Button>
        )
      }
    >
      <PullToRefresh onRefresh={() => list.refresh()} />
      <PagedListView list={list} empty={<Empty icon={<Bell />} text={t.none} hint={t.pull} />}>
        {notice => <NoticeRow key={notice.id} notice={notice} onOpen={() => void notices.read(notice)} />}
      </PagedListView>
    </Page>
  )
})

const NoticeRow = observer(function NoticeRow({ notice, onOpen }: { notice: CircleNotice; onOpen: () => void }) {
  const { actor, readStatus, notifyType, postId, postContentSnippet, createTime } = notice
  const focusCommentId = notice.commentId ?? notice.refCommentId
  const open = () => {
    onOpen()
    void openPage(postPage, { postId, openComments: notifyType === 'COMMENT' || notifyType === 'REPLY', focusCommentId })
  }
  return (
    <button type="button" className={css.notice} data-new={readStatus === 0 || undefined} onClick={open}>
      <PersonAvatar accountId={actor.accountId} size={44} />
      <span>
        <span className={css.text}>
          <b data-vip={people.badgesOf(actor.accountId).vip || undefined}>{people.nameOf(actor.accountId)}</b>
          {noticeText(notice)
            .split(/(@\S+)/)
            .map((piece, index) => (index % 2 === 1 ? <i key={index}>{piece}</i> : piece))}
        </span>
        {postContentSnippet && <span className={css.post}>{postContentSnippet}</span>}
        <time>{formatAge(Date.parse(createTime))}</time>
      </span>
    </button>
  )
})
