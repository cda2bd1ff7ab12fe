import { conversationIdOf } from '#common/im/ids.ts'
import { imLimits } from '#common/im/limits.ts'
import { MemberRole, MessageType, type OutgoingMessage, P2P, TEAM } from '#common/im/records.ts'
import type { TestAccount, TestServer } from '#server/testing.ts'

let sent = 0

/** A text to a person; name only what the test is about. */
export function textTo(receiver: TestAccount | string, message: Partial<OutgoingMessage> = {}): { message: OutgoingMessage } {
  const receiverId = typeof receiver === 'string' ? receiver : receiver.id
  return { message: { messageClientId: `m${++sent}`, conversationType: P2P, receiverId, messageType: MessageType.text, text: '你好', ...message } }
}

export const chatWith = (own: TestAccount, peer: TestAccount) => ({ conversationId: conversationIdOf(own.id, P2P, peer.id) })
export const chatIn = (own: TestAccount, teamId: string) => ({ conversationId: conversationIdOf(own.id, TEAM, teamId) })

export async function makeTeam(server: TestServer, teamId: string, owner: TestAccount, ...members: TestAccount[]): Promise<void> {
  await server.app.db.write(async tx => {
    const times = { createdAt: tx.now, updatedAt: tx.now }
    await tx
      .insertInto('teams')
      .values({ id: teamId, name: '球友', ownerId: owner.id, memberLimit: imLimits.newTeamMembers, ...times })
      .execute()
    for (const { id } of [owner, ...members]) {
      const role = id === owner.id ? MemberRole.owner : MemberRole.normal
      await tx.insertInto('teamMembers').values({ teamId, accountId: id, role, joinedAt: tx.now, updatedAt: tx.now }).execute()
    }
  })
}
