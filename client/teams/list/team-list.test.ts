import { expect, test } from 'vitest'
import type { Team } from '#common/im/records.ts'
import type { Im } from '#im/sdk/types.ts'
import { TeamList } from './team-list.ts'

const team = (teamId: string, createTime = 0, isValidTeam = true) => ({ teamId, createTime, isValidTeam, name: teamId }) as Team

/** The service answers when the test says so. */
function openList() {
  const answers: ((teams: Team[]) => void)[] = []
  const listeners = new Map<string, (data: object) => void>()
  const list = new TeamList({
    on: (event: string, listener: (data: object) => void) => {
      listeners.set(event, listener)
      return () => {}
    },
    call: () => new Promise(resolve => answers.push(data => resolve({ code: 0, data }))),
  } as unknown as Im)
  const answer = async (...teams: Team[]) => {
    answers.shift()?.(teams)
    await new Promise(resolve => setTimeout(resolve))
  }
  const tell = (event: string, told: Team) => listeners.get(event)?.({ team: told })
  return { list, answer, tell, ids: () => list.teams?.map(({ teamId }) => teamId) }
}

test('the newest stand on top, also those that come while the list is open', async () => {
  const { answer, tell, ids } = openList()
  await answer(team('old', 1), team('new', 2))
  expect(ids()).toEqual(['new', 'old'])
  tell('onTeamJoined', team('newest'))
  tell('onTeamInfoUpdated', team('old'))
  tell('onTeamInfoUpdated', team('gone', 3, false))
  tell('onTeamLeft', team('new'))
  expect(ids()).toEqual(['newest', 'old'])
})

test('an answer that is older than an event does not undo it', async () => {
  const { answer, tell, ids } = openList()
  tell('onTeamDismissed', team('dismissed'))
  await answer(team('dismissed'))
  await answer(team('other'))
  expect(ids()).toEqual(['other'])
})

test('without VIP there is room for five teams, those that are over aside', async () => {
  const { list, answer } = openList()
  await answer(...['a', 'b', 'c', 'd'].map(id => team(id)), team('gone', 0, false))
  expect(list.hasRoom()).toBe(true)
  const full = openList()
  await full.answer(...['a', 'b', 'c', 'd', 'e'].map(id => team(id)))
  expect(full.list.hasRoom()).toBe(false)
})
