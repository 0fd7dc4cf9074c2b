/*
 * Checks deep equality for plain values and for class instances, which are compared by identity.
 */
import { expect, it } from 'vitest'
import { isDeepEqual } from './is_deep_equal'

it.each([
  [{ tags: ['Buck'], days: undefined }, { tags: ['Buck'] }, true],
  [{ tags: ['Buck', 'Doe'] }, { tags: ['Buck'] }, false],
  [{ day: Temporal.PlainDate.from('2024-05-01') }, { day: Temporal.PlainDate.from('2024-05-02') }, false],
  [[new File(['one'], 'deer.jpg')], [new File(['other'], 'deer.jpg')], false],
])('compares the content of objects and arrays: %o, %o', (one, other, areEqual) => {
  // Both directions are compared, because a key missing on one side is handled differently from
  // one missing on the other.
  expect([isDeepEqual(one, other), isDeepEqual(other, one)]).toEqual([areEqual, areEqual])
})
