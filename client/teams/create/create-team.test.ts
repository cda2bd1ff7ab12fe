import { afterEach, expect, test, vi } from 'vitest'
import { choosePeople } from '#client/contacts/selector/choose-people.tsx'
import { people } from '#im/people/people.ts'
import { createTeam } from './create-team.ts'

vi.mock('#client/chat/page/pages.ts', () => ({ openTeamChat: vi.fn() }))
vi.mock('#client/contacts/selector/choose-people.tsx', () => ({ choosePeople: vi.fn(async () => ['2']) }))
vi.mock('#client/mine/real-name/ensure-real-name.ts', () => ({ ensureRealNameVerified: async () => true }))
vi.mock('#im/away.ts', () => ({ requireNetwork: () => true }))
vi.mock('#im/sensitive-words.ts', () => ({ sensitiveWords: { findInName: async () => undefined } }))
afterEach(() => vi.unstubAllGlobals())

test('a group that grows out of a chat of two carries the name of that friend as well', async () => {
  vi.spyOn(people, 'nicknameOf').mockImplementation(account => ({ 1: '小满', 2: '一鸣' })[account] ?? '')
  const sent: string[] = []
  vi.stubGlobal('fetch', async (_: string, { body }: { body: string }) => {
    sent.push(body)
    return Response.json({ code: 0, data: { teamId: '7' } })
  })
  await createTeam('1')
  expect(sent.map(body => JSON.parse(body))).toMatchObject([{ name: '一鸣、小满', memberAccountIds: ['2', '1'] }])
})

test('after a lost answer the same group is asked for, and another one for other people', async () => {
  vi.mocked(choosePeople).mockResolvedValueOnce(['2']).mockResolvedValueOnce(['2']).mockResolvedValueOnce(['2', '3'])
  const drafts: string[] = []
  vi.stubGlobal('fetch', async (_: string, { body }: { body: string }) => {
    drafts.push(JSON.parse(body).draftId)
    if (drafts.length < 3) throw new TypeError('Failed to fetch')
    return Response.json({ code: 0, data: { teamId: '7' } })
  })
  await createTeam()
  expect(drafts.map(draft => drafts.indexOf(draft))).toEqual([0, 0, 2])
})
