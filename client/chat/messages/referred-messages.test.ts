import { expect, test, vi } from 'vitest'
import type { MessageRef } from '#common/im/records.ts'
import type { ClientEvents, Message } from '#im/sdk/types.ts'
import { ReferredMessages } from './referred-messages.ts'

test('a quoted message is asked for until there is an answer, and changes with the message itself', async () => {
  const refs = ['a', 'b', 'c'].map(messageClientId => ({ messageClientId }) as MessageRef)
  const stored = refs.slice(0, 2).map(ref => ({ ...ref, text: 'hi' }) as Message)
  const listeners = new Map<string, (data: never) => void>()
  const tell = <Event extends keyof ClientEvents>(event: Event, data: ClientEvents[Event]) => listeners.get(event)?.(data as never)
  const getMessagesByRefs = vi.fn(async () => ({ code: -1, data: [] as Message[] }))
  const referred = new ReferredMessages({ getMessagesByRefs, on: (event: string, listener: never) => listeners.set(event, listener) } as never)
  referred.start()
  const known = () => refs.map(({ messageClientId }) => referred.found.get(messageClientId))

  for (const ref of refs) referred.want(ref)
  await vi.waitFor(() => expect(getMessagesByRefs).toHaveBeenCalledExactlyOnceWith(refs))
  expect(known()).toEqual([undefined, undefined, undefined])
  getMessagesByRefs.mockResolvedValue({ code: 0, data: stored })
  tell('onDataSync', { type: 'main', state: 'completed' })
  await vi.waitFor(() => expect(known()).toEqual([...stored, 'gone']))

  const revoked = { ...stored[0], revokeAccountId: 'ben' } as Message
  tell('onMessageModified', { message: revoked })
  tell('onMessagesDeleted', { refs: refs.slice(1, 2) })
  expect(known()).toEqual([revoked, 'gone', 'gone'])
})
