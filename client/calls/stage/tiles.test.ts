import { expect, test } from 'vitest'
import { placeTiles } from './tiles.ts'

const corners = (count: number, large?: number) => placeTiles(count, large).tiles.map(({ left, top, width }) => `${left},${top} ${width}`)

test.each([
  [2, ['-0.5,94 188', '187.5,94 188']],
  [3, ['-0.5,0 188', '187.5,0 188', '93.5,187 188']],
  [4, ['0.5,0 187', '187.5,0 187', '0.5,187 187', '187.5,187 187']],
  [5, ['0,62.5 125', '125,62.5 125', '250,62.5 125', '0,187.5 125', '125,187.5 125']],
  [10, [...[46.5, 140.5].flatMap(top => [-0.5, 93.5, 187.5, 281.5].map(left => `${left},${top} 94`)), '0,234.5 94', '94,234.5 94']],
])('a team call shows %i people in equal tiles', (count, places) => {
  expect(corners(count)).toEqual(places)
})

test.each([
  [3, 1, 500, ['0,375 125', '0,0 375', '125,375 125']],
  [6, 0, 375, ['0,0 250', '250,0 125', '250,125 125', '0,250 125', '125,250 125', '250,250 125']],
  [10, 9, 469, ['281,0 94', '281,94 94', '281,188 94', '0,281 94', '94,281 94', '188,281 94', '282,281 94', '0,375 94', '94,375 94', '0,0 281']],
])('a team call of %i people shows one of them large, and the others around', (count, large, height, places) => {
  expect(placeTiles(count, large).height).toBe(height)
  expect(corners(count, large)).toEqual(places)
})
