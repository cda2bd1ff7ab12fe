import { expect, test } from 'vitest'
import { MemberRole } from '#common/im/records.ts'
import { fakeIm } from '#im/sdk/testing.ts'
import { ChatSession } from './chat-session.ts'

const { normal, owner, manager } = MemberRole

async function join(role: number, team: object = {}): Promise<ChatSession> {
  const memberList = [{ teamId: 't', accountId: 'me', memberRole: role, teamNick: 'Boss' }]
  const answers = {
    getTeamInfo: { data: { teamId: 't', name: 'Team', isTeamEffective: true, chatBannedMode: 0, ...team } },
    getTeamMemberList: { data: { finished: true, nextToken: '', memberList } },
  }
  const session = new ChatSession(fakeIm({ answers }), 'me|2|t')
  await session.load()
  expect([session.title, session.nameOf('me')]).toEqual(['Team', 'Boss'])
  return session
}

test.each([
  ['nobody is muted', { chatBannedMode: 0 }, normal, undefined],
  ['members are muted', { chatBannedMode: 1 }, normal, 'mute'],
  ['managers can still write when members are muted', { chatBannedMode: 1 }, manager, undefined],
  ['everybody is muted', { chatBannedMode: 2 }, owner, 'mute'],
  ['the team is banned', { isTeamEffective: false }, owner, 'ban'],
])("the team's settings decide who may write: %s", async (_, team, role, reason) => expect((await join(role, team)).silencedBy).toBe(reason))

test.each([
  ['', normal, true],
  ['{"aitPrivilege":"manager"}', normal, false],
  ['{"yxAllowAt":"manager"}', normal, false],
  ['{"yxAllowAt":"manager"}', manager, true],
])('mentioning everybody in a team with %j, as role %i, is allowed: %s', async (serverExtension, role, may) =>
  expect((await join(role, { serverExtension })).may('mentionAll')).toBe(may),
)
