import { expect, test, vi } from 'vitest'
import type { Team, TeamMember } from '#common/im/records.ts'
import { fakeIm } from '#im/sdk/testing.ts'
import { ChatCache } from './chat-cache.ts'

const member = (teamId: string, accountId: string, memberRole = 0, joinTime = 1) =>
  ({ teamId, accountId, memberRole, joinTime, teamNick: '' }) as TeamMember

function setUp() {
  const membersOf = (teamId: string) => [
    member(teamId, 'late', 0, 0),
    member(teamId, 'new', 0, 9),
    member(teamId, 'old', 0, 5),
    member(teamId, 'manager', 2, 8),
    member(teamId, 'me', 1, 7),
  ]
  const getTeamMemberList = ({ teamId }: { teamId: string }) => ({ data: { finished: true, nextToken: '', memberList: membersOf(teamId) } })
  return { im: fakeIm({ answers: { getTeamMemberList } }), cache: new ChatCache() }
}

test('events of other teams do not change an open chat', async () => {
  const { im, cache } = setUp()
  const [a, b] = [cache.hold('me|2|a', im), cache.hold('me|2|b', im)]
  await vi.waitFor(() => expect([a.members.size, b.members.size]).toEqual([5, 5]))
  expect(a.sortedMembers.map(({ accountId }) => accountId)).toEqual(['me', 'manager', 'old', 'new', 'late'])
  im.tell('onTeamMemberJoined', { members: [member('b', 'ben')] })
  im.tell('onTeamMemberKicked', { members: [member('a', 'old')] })
  im.tell('onTeamInfoUpdated', { team: { teamId: 'b', name: 'B' } as Team })
  expect([a.members.size, b.members.size, a.team, b.team?.name]).toEqual([4, 6, undefined, 'B'])
})

test('after a reconnect, members who have left in the meantime are removed', async () => {
  const { im, cache } = setUp()
  const session = cache.hold('me|2|a', im)
  await vi.waitFor(() => expect(session.members.size).toBe(5))
  im.tell('onTeamMemberJoined', { members: [member('a', 'gone')] })
  im.tell('onDataSync', { type: 'main', state: 'completed' })
  await vi.waitFor(() => expect(session.members.has('gone')).toBe(false))
  expect(session.members.size).toBe(5)
})

test('two pages of a chat share its session until both have closed', () => {
  const { im, cache } = setUp()
  const first = cache.hold('me|2|a', im)
  expect(cache.hold('me|2|a', im)).toBe(first)
  cache.release(first)
  expect(cache.hold('me|2|a', im)).toBe(first)
  cache.release(first)
  cache.release(first)
  expect(cache.hold('me|2|a', im)).not.toBe(first)
})

test('closing a chat late does not reset the chat that is on the screen now', () => {
  const { im, cache } = setUp()
  cache.setChatOnScreen('me|1|a', im)
  cache.setChatOnScreen('me|1|b', im)
  cache.clearChatOnScreen('me|1|a', im)
  cache.clearChatOnScreen('me|1|b', im)
  expect(im.call.mock.calls.map(([, args]) => args)).toEqual(['me|1|a', 'me|1|b', ''].map(conversationId => ({ conversationId })))
})
