import { ChevronRight, FileText } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import css from './article.module.css'
import { HtmlFrame } from './html-frame.tsx'
import { Picture } from './picture.tsx'

interface ArticleCardProps {
  /** Address of a picture. "": shows an icon in its place. `undefined`: shows neither. */
  cover?: string
  /** The category, in one word. */
  tag?: string
  title: string
  summary?: string
  date?: string
  onTap: () => void
}

export const ArticleCard = observer(function ArticleCard({ cover, tag, title, summary, date, onTap }: ArticleCardProps) {
  return (
    <button type="button" className={css.card} onClick={onTap}>
      {cover !== undefined && <Cover address={cover} />}
      <span className={css.words}>
        {tag && <i>{tag}</i>}
        <b>{title}</b>
        {summary && <span>{summary}</span>}
        {date && <small>{date}</small>}
      </span>
      <ChevronRight className={css.arrow} />
    </button>
  )
})

const Cover = observer(function Cover({ address }: { address: string }) {
  return (
    <span className={css.cover}>
      <Picture src={address} loading="lazy" fallback={<FileText />} />
    </span>
  )
})

interface ArticleProps extends Pick<ArticleCardProps, 'title' | 'date'> {
  coverUrl?: string
  children: string
}

export const Article = observer(function Article({ title, date, coverUrl, children }: ArticleProps) {
  return (
    <article className={css.article}>
      <Picture src={coverUrl} />
      <h2>{title}</h2>
      {date && <time>{date}</time>}
      <HtmlFrame title={title} whole>
        {children}
      </HtmlFrame>
    </article>
  )
})
