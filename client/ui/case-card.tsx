import { Images } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import type { ReactNode } from 'react'
import { squareVersion } from '#common/files.ts'
import css from './case-card.module.css'

interface CaseCardProps {
  /** What has become of it. */
  state: 'waiting' | 'open' | 'accepted' | 'refused' | 'over'
  /** The same in a word. */
  status: string
  icon: ReactNode
  title: string
  detail: string
  children: ReactNode
}

/** Something that the person has asked the operator for, in a list of such. */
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

/** What somebody wrote: its beginning is enough to know it by. */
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

/** In a box: when it was sent and decided; with a title, what the operator says to it. */
export function CaseNote({ title, children }: { title?: string; children: ReactNode }) {
  return (
    <p className={css.note} data-answer={Boolean(title) || undefined}>
      {title && <b>{title}</b>}
      {children}
    </p>
  )
}

const picturesShown = 4

/** What has no place any more is counted on the last one. */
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
          <img key={address} src={squareVersion(address, 216)} alt="" />
        ))}
        {hidden > 0 && <span>+{hidden}</span>}
      </div>
    </>
  )
})
