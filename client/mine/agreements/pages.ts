import { definePage } from '#ui/navigation.tsx'

export type AgreementKind = 'user' | 'privacy' | 'VIP' | 'RECHARGE' | 'LIANGHAO' | 'AUTOTASKCARD'

export const agreementPage = definePage<{ kind: AgreementKind }>('agreement', () => import('./agreement-page.tsx'))
