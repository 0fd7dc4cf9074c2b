/*
 * Checks where pages and the information panel come to rest, with numbers on both sides of each
 * threshold. The rules are pure functions, so plain offsets and speeds stand in for a drag.
 */
import { describe, expect, it } from 'vitest'
import {
  getInformationPanelOffsetAfterDrag,
  getOpenInformationPanelHeight,
  getOverscrollOffset,
  getPageChangeAfterDrag,
} from './media_gesture_rules'

describe('getPageChangeAfterDrag', () => {
  // Half of the width is 200 pixels, so 201 is enough without a fling. The speed of 0.1 is below
  // the limit of 0.3, while 0.8 is a fling even after 30 pixels.
  it.each([
    ['a short slow drag', -150, 0, 0],
    ['more than half', -201, 0, 1],
    ['more than half to the right', 201, 0.1, -1],
    ['a short fling', -30, -0.8, 1],
    ['a fling back', -250, 0.8, 0],
  ])('%s', (_, at, speed, step) => expect(getPageChangeAfterDrag({ at, dragged: at, speed, width: 400 })).toBe(step))

  it('moves on to the next page if the user flings the current one while it is still coming in', () => {
    // The page is still right of its place, but the drag went left. The direction has to come from
    // `dragged`, since `at` would give -1.
    expect(getPageChangeAfterDrag({ at: 120, dragged: -100, speed: -1, width: 400 })).toBe(1)
  })
})

describe('an element beyond its end', () => {
  it('resists more and more, and never moves by its whole size', () => {
    // 40 of 400 pixels are a pull of 0.1, so the element moves by 400 * (1 - 1 / 1.055), about
    // 20.85.
    expect(getOverscrollOffset(-40, 400)).toBeCloseTo(-20.85, 1)
    expect(getOverscrollOffset(4000, 400)).toBeLessThan(400)
  })
})

describe('the information panel', () => {
  // At 16:9, the image is 225 pixels high, which leaves 800 - 225 - 56 = 519.
  const open = getOpenInformationPanelHeight({ width: 400, height: 800 }, 56)
  // By default, the finger rests at the end, and the text fits, as `end` equals `open`.
  const pull = (from: number, to: number, more: { speed?: number; end?: number } = {}) =>
    getInformationPanelOffsetAfterDrag({ from, to, speed: 0, open, end: open, bar: 56, ...more })

  it('opens below the bar and the image', () => expect(open).toBe(519))

  it('can’t open if the image takes the whole height', () => {
    // The image would need 450 pixels but gets the 344 below the bar, so nothing is left.
    expect(getOpenInformationPanelHeight({ width: 800, height: 400 }, 56)).toBe(0)
  })

  it.each([
    ['springs back after a small drag', 0, 50, 0],
    ['opens after a longer one', 0, 51, open],
    ['stays open after a small drag back', open, open - 50, open],
    ['closes after a longer one', open, open - 51, 0],
  ])('%s', (_, from, to, rest) => expect(pull(from, to)).toBe(rest))

  // 35 pixels alone are too few, but the speed adds 1.5 * 16 = 24, and 59 exceeds 50.
  it('opens after a flick', () => expect(pull(0, 35, { speed: 1.5 })).toBe(open))

  it('scrolls within a long text, and comes back to its beginning', () => {
    const end = open + 300
    expect(pull(open, open + 80, { end })).toBe(open + 80)
    // The glide of 2 * 300 pixels would go past the end, so it stops there.
    expect(pull(open, open + 80, { end, speed: 2 })).toBe(end)
    expect(pull(end, open + 200, { end })).toBe(open + 200)
    // Less than the bar's 56 pixels beyond `open`, a drag back snaps to the beginning. 200 pixels
    // beyond it, the text stays where it is.
    expect(pull(end, open + 30, { end })).toBe(open)
  })
})
