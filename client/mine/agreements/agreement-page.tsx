import { Page } from '#ui/page.tsx'

export default function AgreementPage(_: { kind: 'user' | 'privacy' | 'VIP' | 'RECHARGE' | 'LIANGHAO' | 'AUTOTASKCARD' }) {
  return <Page title="agreement-page"> </Page>
}
