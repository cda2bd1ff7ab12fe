import { openPage } from '#ui/navigation.tsx'
import css from './agreement-link.module.css'
import { agreementPage } from './pages.ts'

/** The two that everybody agrees to, named one after the other in a text. */
export function AgreementLink({ kind, children }: { kind: 'user' | 'privacy'; children: string }) {
  return (
    <button type="button" className={css.link} data-kind={kind} onClick={() => void openPage(agreementPage, { kind })}>
      {children}
    </button>
  )
}
