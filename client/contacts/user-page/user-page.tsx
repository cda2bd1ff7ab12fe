import { Page } from '#ui/page.tsx'

export default function UserPage(_: { accountId: string }) {
  return <Page title="user-page"> </Page>
}
