import { expect, test } from 'vitest'
import type { Team } from '#common/im/records.ts'
import { fakeIm } from '#im/sdk/testing.ts'
import { TeamList } from './team-list.ts'

const team = (teamId: string, createTime = 0, isValidTeam = true) => ({ teamId, createTime, isValidTeam, name: teamId }) as Team

/** Opens a list. Its requests get their response when the test calls `answer`. */
function openList() {
  const waiting: ((answer: { data: Team[] }) => void)[] = []
  const im = fakeIm({ answers: { getJoinedTeamList: () => new Promise(resolve => waiting.push(resolve)) } })
  const list = new TeamList(im)
  const answer = async (...data: Team[]) => {
    waiting.shift()?.({ data })
    await new Promise(resolve => setTimeout(resolve))
  }
  const tell = (event: 'onTeamJoined' | 'onTeamInfoUpdated' | 'onTeamDismissed' | 'onTeamLeft', told: Team) =>
    im.tell(event, { team: told, wasKicked: false })
  return { list, answer, tell, ids: () => list.teams?.map(({ teamId }) => teamId) }
}

test('the newest teams come first, also those that the person joins while the list is open', async () => {
  const { answer, tell, ids } = openList()
  await answer(team('old', 1), team('new', 2))
  expect(ids()).toEqual(['new', 'old'])
  tell('onTeamJoined', team('newest'))
  tell('onTeamInfoUpdated', team('old'))
  tell('onTeamInfoUpdated', team('gone', 3, false))
  tell('onTeamLeft', team('new'))
  expect(ids()).toEqual(['newest', 'old'])
})

test('a response that is older than an event does not undo the event', async () => {
  const { answer, tell, ids } = openList()
  tell('onTeamDismissed', team('dismissed'))
  await answer(team('dismissed'))
  await answer(team('other'))
  expect(ids()).toEqual(['other'])
})

test('people without VIP can be in five teams; disbanded ones do not count', async () => {
  const { list, answer } = openList()
  await answer(...['a', 'b', 'c', 'd'].map(id => team(id)), team('gone', 0, false))
  expect(list.hasRoom()).toBe(true)
  const full = openList()
  await full.answer(...['a', 'b', 'c', 'd', 'e'].map(id => team(id)))
  expect(full.list.hasRoom()).toBe(false)
})
