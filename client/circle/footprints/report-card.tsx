import { ChevronRight, Clock, ImageOff } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { postPage } from '#client/circle/pages.ts'
import type { CirclePost, PostReport } from '#common/circle.ts'
import { squareThumbnailUrl } from '#common/files.ts'
import { people } from '#im/people/people.ts'
import { texts } from '#ui/language.ts'
import { openPage } from '#ui/navigation.tsx'
import { Picture } from '#ui/picture.tsx'
import { formatDay } from '#ui/time.ts'
import css from './footprints.module.css'

const t = texts({
  reported: ['被举报的内容', 'What you reported'],
  gone: ['这条动态已被删除，或暂时无法查看', 'This post was deleted, or you cannot see it at the moment'],
  video: ['视频内容', 'A video'],
  pictures: [(count: number) => `${count} 张照片`, count => (count === 1 ? 'A picture' : `${count} pictures`)],
  explanation: [(words: string) => `说明：${words}`, words => `You wrote: ${words}`],
  result: ['处理结论', 'Decision'],
  remark: ['处理说明', 'Remark'],
  measure: ['处理方式', 'Measure'],
  silent: [(days: number) => `禁言 ${days} 天`, days => `They cannot post for ${days === 1 ? 'a day' : `${days} days`}`],
  decidedOn: ['处理日期', 'Decided on'],
  reportedOn: [(day: string) => `提交时间 ${day}`, day => `Reported: ${day}`],
})

const dayOf = (time: string) => formatDay(Date.parse(time))

/** A report by this person, and the operator's decision. */
export const ReportCard = observer(function ReportCard({ report }: { report: PostReport }) {
  const { postId, post, typeLabel, content, status, statusLabel, createTime } = report
  const { processResultLabel, processOpinion, banDays, processTime } = report
  const results: [string, string | undefined][] = [
    [t.remark, processOpinion],
    [t.measure, banDays > 0 ? t.silent(banDays) : undefined],
    [t.decidedOn, processTime && dayOf(processTime)],
  ]
  return (
    <article className={css.report} data-status={status}>
      <header>
        <b>{typeLabel}</b>
        <i>{statusLabel}</i>
      </header>
      <button type="button" disabled={!post} onClick={() => void openPage(postPage, { postId })}>
        <Reported post={post} />
      </button>
      {content && <p className={css.words}>{t.explanation(content)}</p>}
      {processResultLabel && (
        <dl className={css.result}>
          <dt>{t.result}</dt>
          <dd>
            <i>{processResultLabel}</i>
          </dd>
          {results.map(
            ([name, value]) =>
              value && [
                <dt key={name}>{name}</dt>,
                <dd key={value} className={css.words}>
                  {value}
                </dd>,
              ],
          )}
        </dl>
      )}
      <small>
        <Clock />
        {t.reportedOn(dayOf(createTime))}
      </small>
    </article>
  )
})

const Reported = observer(function Reported({ post }: Pick<PostReport, 'post'>) {
  const picture = post && pictureOf(post)
  return (
    <>
      {picture && <Picture src={picture} loading="lazy" fallback={<ImageOff />} />}
      <span>
        <small>
          {t.reported}
          {post && <ChevronRight />}
        </small>
        <span>{post ? summaryOf(post) : t.gone}</span>
        {post && (
          <small>
            <b data-vip={people.badgesOf(post.author.accountId).vip || undefined}>{people.nameOf(post.author.accountId)}</b>
            {` · ${dayOf(post.createTime)}`}
          </small>
        )}
      </span>
    </>
  )
})

function pictureOf({ mediaList }: CirclePost): string | undefined {
  const cover = mediaList.find(({ coverUrl }) => coverUrl)?.coverUrl
  const picture = mediaList.find(({ mediaType }) => mediaType === 'IMAGE')
  return cover ?? (picture && squareThumbnailUrl(picture.url, 168))
}

function summaryOf({ content, mediaList }: CirclePost): string {
  if (content) return content
  return mediaList.some(({ mediaType }) => mediaType === 'VIDEO') ? t.video : t.pictures(mediaList.length)
}
