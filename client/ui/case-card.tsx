import { Images } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import type { ReactNode } from 'react'
import { squareThumbnailUrl } from '#common/files.ts'
import css from './case-card.module.css'

interface CaseCardProps {
  state: 'waiting' | 'open' | 'accepted' | 'refused' | 'over'
  /** Label for `state`. */
  status: string
  icon: ReactNode
  title: string
  detail: string
  children: ReactNode
}

/** A report, an appeal or another request to the operator, with its status. */
export function CaseCard({ state, status, icon, title, detail, children }: CaseCardProps) {
  return (
    <article className={css.card} data-state={state}>
      <header>
        <i>{icon}</i>
        <div>
          <h2>{title}</h2>
          {detail}
        </div>
        <strong>{status}</strong>
      </header>
      <section>{children}</section>
    </article>
  )
}

/** Text that the person has written for the request. Cut off after `lines` lines. */
export function CaseText({ title, lines = 6, children }: { title: ReactNode; lines?: number; children: string }) {
  return (
    <>
      <h3>{title}</h3>
      <p className={css.text} style={{ WebkitLineClamp: lines }}>
        {children}
      </p>
    </>
  )
}

/** A grey box. Without a title, it holds the dates of the request; with one, the operator's answer. */
export function CaseNote({ title, children }: { title?: string; children: ReactNode }) {
  return (
    <p className={css.note} data-answer={Boolean(title) || undefined}>
      {title && <b>{title}</b>}
      {children}
    </p>
  )
}

const picturesShown = 4

/** Thumbnails. If there are too many, the last place shows how many are hidden. */
export const CasePictures = observer(function CasePictures({ title, addresses }: { title: string; addresses: readonly string[] }) {
  if (addresses.length === 0) return null
  const hidden = addresses.length > picturesShown ? addresses.length - picturesShown + 1 : 0
  return (
    <>
      <h3>
        <Images />
        {title}
      </h3>
      <div className={css.pictures}>
        {addresses.slice(0, addresses.length - hidden).map(address => (
          <img key={address} src={squareThumbnailUrl(address, 216)} alt="" />
        ))}
        {hidden > 0 && <span>+{hidden}</span>}
      </div>
    </>
  )
})
