import { expect, test, vi } from 'vitest'
import { people } from '#im/people/people.ts'
import { sendContactCard } from './send-contact-card.ts'

vi.mock('#client/contacts/selector/choose-people.tsx', () => ({ choosePeople: async () => ['1'] }))

test("a contact card does not contain the sender's private alias for the friend", async () => {
  const lee = { accountId: '1', name: '李明', avatar: '', serverExtension: '' }
  people.keep([lee as never])
  people.friends.set('1', { ...lee, alias: '欠钱的老李', userProfile: lee } as never)
  const send = vi.fn()
  await sendContactCard({ sender: { send } } as never)
  expect(send.mock.calls).toMatchObject([[{ text: '李明的电子名片', attachment: { data: { accountId: '1', name: '李明' } } }]])
})
