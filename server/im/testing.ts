import type { Socket } from 'node:net'
import { conversationIdOf } from '#common/im/ids.ts'
import { MessageType, type OutgoingMessage, P2P, TEAM } from '#common/im/records.ts'
import type { TestAccount, TestDevice } from '#server/testing.ts'

let sent = 0

/** Creates a text message to an account. Pass only what matters for the test. */
export function textTo(receiver: TestAccount | string, message: Partial<OutgoingMessage> = {}): { message: OutgoingMessage } {
  const receiverId = typeof receiver === 'string' ? receiver : receiver.id
  return { message: { messageClientId: `m${++sent}`, conversationType: P2P, receiverId, messageType: MessageType.text, text: '你好', ...message } }
}

export const textIn = (teamId: string, message: Partial<OutgoingMessage> = {}) => textTo(teamId, { conversationType: TEAM, ...message })

export const chatWith = (own: TestAccount, peer: TestAccount) => ({ conversationId: conversationIdOf(own.id, P2P, peer.id) })
export const chatIn = (own: TestAccount, teamId: string) => ({ conversationId: conversationIdOf(own.id, TEAM, teamId) })

/** Returns the TCP connection of a device. While it is paused, the device acts like a sleeping phone. */
export const connectionOf = (device: TestDevice) => (device.socket as unknown as { _socket: Socket })._socket
