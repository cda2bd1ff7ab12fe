import type { AgreementKind } from '#common/common-info.ts'
import { openPage } from '#ui/navigation.tsx'
import css from './agreement-link.module.css'
import { agreementPage } from './pages.ts'

/** A link to an agreement, in the text of a checkbox or dialog. */
export function AgreementLink({ kind, children }: { kind: AgreementKind; children: string }) {
  return (
    <button type="button" className={css.link} data-kind={kind} onClick={() => void openPage(agreementPage, { kind })}>
      {children}
    </button>
  )
}
