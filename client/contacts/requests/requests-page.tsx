import { Page } from '#ui/page.tsx'

export default function RequestsPage(_: object) {
  return <Page title="requests-page"> </Page>
}
