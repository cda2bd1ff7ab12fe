import type { AgreementKind } from '#common/common-info.ts'
import { definePage } from '#ui/navigation.tsx'

export const agreementPage = definePage<{ kind: AgreementKind }>('agreement', () => import(`./agreement-page.tsx`))
