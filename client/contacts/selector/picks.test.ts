import { expect, test, vi } from 'vitest'
import { Picks } from './picks.ts'

test('selected people stay in the order of selection, and nobody is selected beyond the limit', () => {
  const full = vi.fn(() => 'full')
  const picks = new Picks(['a'], { most: 3, full })
  for (const id of ['c', 'b']) picks.toggle(id)
  expect([picks.ids, full.mock.calls.length]).toEqual([['a', 'c', 'b'], 0])
  picks.toggle('d')
  expect([picks.ids, full.mock.calls.length]).toEqual([['a', 'c', 'b'], 1])
  for (const id of ['a', 'd']) picks.toggle(id)
  expect([picks.ids, full.mock.calls.length]).toEqual([['c', 'b', 'd'], 1])
})

test('if only one can be selected, a new selection replaces the last one, unless there is a message for the limit', () => {
  const [one, limited] = [new Picks([], { most: 1 }), new Picks([], { most: 1, full: () => 'full' })]
  for (const picks of [one, limited]) for (const id of ['a', 'b']) picks.toggle(id)
  expect([one.ids, limited.ids]).toEqual([['b'], ['a']])
})
