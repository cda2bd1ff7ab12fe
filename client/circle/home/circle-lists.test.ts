import { beforeEach, expect, test } from 'vitest'
import { circleLists } from './circle-lists.ts'

beforeEach(() => circleLists.reset())

test('who looks for the first time finds what was posted since the app was opened', () => {
  circleLists.refreshAfter(60_000)
  expect([...circleLists.reloadCounts]).toEqual([['square', 1]])
})

test('who was away for long finds new posts in every list, and who looked elsewhere for a moment finds the old place', () => {
  circleLists.refreshAfter(1000)
  circleLists.open('friends')
  circleLists.refreshAfter(60_000)
  expect([...circleLists.reloadCounts]).toEqual([
    ['square', 0],
    ['friends', 0],
  ])
  circleLists.refreshAfter(3600_000)
  expect([...circleLists.reloadCounts]).toEqual([['friends', 1]])
})
