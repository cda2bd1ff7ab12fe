import { Page } from '#ui/page.tsx'

export default function ChatPage(_: { conversationId: string; anchorTime?: number }) {
  return <Page title="chat-page"> </Page>
}
