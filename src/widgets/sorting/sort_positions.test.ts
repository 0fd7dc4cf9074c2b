import { expect, it } from 'vitest'
import { getDragTargetIndex, getListItemDropBounds, getListItemShiftPx } from './sort_positions'

const entries = [
  { key: 'a', start: 0, size: 100 },
  { key: 'b', start: 100, size: 40 },
  { key: 'c', start: 140, size: 100 },
]

it.each([
  [0, 0, 0],
  [0, 19, 0],
  [0, 21, 1],
  [0, 91, 2],
  [0, 900, 2],
  [0, -900, 0],
  [2, -29, 1],
  [2, -10, 2],
  [2, -900, 0],
  [1, 49, 1],
  [1, 51, 2],
])('entry %i, moved by %i px, is over place %i', (from, movedPx, to) => {
  expect(getDragTargetIndex(entries, from, movedPx)).toBe(to)
})

it('makes room for the dragged entry, and returns its final position', () => {
  const down = { entries, from: 0, to: 1 }
  expect(entries.map(({ key }) => getListItemShiftPx(down, key))).toEqual([0, -100, 0])
  expect(getListItemDropBounds(down)).toMatchObject({ key: 'a', start: 40, size: 100 })
  const up = { entries, from: 2, to: 0 }
  expect(entries.map(({ key }) => getListItemShiftPx(up, key))).toEqual([100, 100, 0])
  expect(getListItemDropBounds(up)).toMatchObject({ key: 'c', start: 0 })
})
