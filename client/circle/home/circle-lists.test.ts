import { beforeEach, expect, test } from 'vitest'
import { circleLists } from './circle-lists.ts'

beforeEach(() => circleLists.reset())

test('who looks for the first time finds what was posted since the app was opened', () => {
  circleLists.comeBack(60_000)
  expect([...circleLists.turns]).toEqual([['square', 1]])
})

test('who was away for long finds new posts in every list, and who looked elsewhere for a moment finds the old place', () => {
  circleLists.comeBack(1000)
  circleLists.open('friends')
  circleLists.comeBack(60_000)
  expect([...circleLists.turns]).toEqual([
    ['square', 0],
    ['friends', 0],
  ])
  circleLists.comeBack(3600_000)
  expect([...circleLists.turns]).toEqual([['friends', 1]])
})
