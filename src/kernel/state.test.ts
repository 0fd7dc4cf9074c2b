/*
 * Pins down that shallow equality compares members by identity, one level deep.
 */
import { expect, it } from 'vitest'
import { isShallowEqual } from './state'

const day = (text: string) => Temporal.PlainDate.from(text)
/**
 * Both sides need this same object, since two `{}` literals are never identical.
 */
const shared = {}

it.each([
  [{ a: 1, b: shared }, { a: 1, b: shared }, true],
  [[1, 2], [1, 2], true],
  [[1, 2], [1, 2, 3], false],
  [{ a: {} }, { a: {} }, false],
  [day('2024-05-01'), day('2024-05-02'), false],
  [new Set([1]), new Set([2]), false],
])('compares %o with %o', (a, b, expected) => expect(isShallowEqual(a, b)).toBe(expected))
