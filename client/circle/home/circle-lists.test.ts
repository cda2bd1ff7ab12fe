import { beforeEach, expect, test } from 'vitest'
import { circleLists } from './circle-lists.ts'

beforeEach(() => circleLists.reset())

test('the list is loaded again when the tab is first opened long after the start', () => {
  circleLists.refreshAfter(60_000)
  expect([...circleLists.reloadCounts]).toEqual([['square', 1]])
})

test('after a long absence, every list is loaded again; after a short one, it keeps its position and looks for new posts', () => {
  circleLists.refreshAfter(1000)
  circleLists.open('friends')
  circleLists.refreshAfter(60_000)
  expect([circleLists.returnCount, ...circleLists.reloadCounts]).toEqual([1, ['square', 0], ['friends', 0]])
  circleLists.refreshAfter(3600_000)
  expect([...circleLists.reloadCounts]).toEqual([['friends', 1]])
})
