import { readRecord, readText } from '#common/lenient.ts'
import type { Tx } from '#server/core/database.ts'
import { refuse } from '#server/core/refusal.ts'
import type { NewMessage } from '#server/im/messages.ts'
import { areFriends } from '#server/people/friendships.ts'
import { findUser } from '#server/people/users.ts'

/** Fills in name and picture of a contact card. Refuses cards of strangers, or apps could look up any account by its id. */
export async function fillContactCard(tx: Tx, message: NewMessage): Promise<void> {
  const { type, data } = readRecord(message.attachment)
  if (type !== 'contact_card') return
  const accountId = readText(readRecord(data).accountId)
  const friend = (await areFriends(tx, message.senderId, accountId)) && (await findUser(tx, accountId))
  if (!friend) return refuse(['只能发送好友的名片', 'You can only send the cards of your friends'])
  const { name, avatar } = friend
  message.text = `${name}的电子名片`
  message.attachment = { type, data: { accountId, name, avatar } }
}
