export function ConversationsTab() {
  return null
}
