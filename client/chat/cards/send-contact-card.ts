import type { ChatActions } from '#client/chat/chat-actions.ts'
import { choosePeople } from '#client/contacts/selector/choose-people.tsx'
import { people } from '#im/people/people.ts'
import { im } from '#im/sdk/im.ts'

/** Lets the user choose a friend, and sends a contact card for that friend. Returns false if nobody was chosen. */
export async function sendContactCard({ sender }: ChatActions): Promise<boolean> {
  const [accountId] = (await choosePeople({ most: 1 })) ?? []
  if (!accountId) return false
  const name = people.publicNameOf(accountId)
  const data = { accountId, name, avatar: people.avatarOf(accountId).trim() }
  void sender.send(im.createCustomMessage(`${name}的电子名片`, { type: 'contact_card', data }))
  return true
}
