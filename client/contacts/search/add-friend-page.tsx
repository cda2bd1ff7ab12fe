import { Page } from '#ui/page.tsx'

export default function AddFriendPage(_: object) {
  return <Page title="add-friend-page"> </Page>
}
