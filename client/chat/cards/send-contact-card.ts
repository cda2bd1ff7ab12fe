import type { ChatActions } from '#client/chat/chat-actions.ts'
import { choosePeople } from '#client/contacts/selector/choose-people.tsx'
import { people } from '#im/people/people.ts'
import { im } from '#im/sdk/im.ts'

/** The person chooses a friend, whose card goes into the chat. False when they chose nobody. */
export async function sendContactCard({ sender }: ChatActions): Promise<boolean> {
  const [accountId] = (await choosePeople({ most: 1 })) ?? []
  if (!accountId) return false
  const name = people.publicNameOf(accountId)
  const data = { accountId, name, avatar: people.avatarOf(accountId).trim() }
  void sender.send(im.createCustomMessage(`${name}的电子名片`, { type: 'contact_card', data }))
  return true
}
