/*
 * Checks the panorama geometry by working out which parts would be visible at a given position and
 * zoom. The endless case is swept across many turns in both directions, including the longest
 * fling from each position, and the case with ends is checked for clamping and centering. Part
 * widths come from `getPanoramaPartWidth`, so the expectations don't depend on a fixed aspect
 * ratio.
 */
import { expect, it } from 'vitest'
import {
  clampPanoramaPosition,
  countCopiesToFillView,
  getMaxPanoramaFlingDistance,
  getPanoramaPartPositions,
  getPanoramaPartWidth,
  type PanoramaViewportAndParts,
} from './panorama_rules'

const phone = { width: 844, height: 390 }
const full: PanoramaViewportAndParts = { view: phone, parts: 6, isEndless: true }
const half: PanoramaViewportAndParts = { view: phone, parts: 3, isEndless: false }
/**
 * Parts get their width from the height of the view, so a low, wide window makes them narrow
 * compared with the view.
 */
const flat: PanoramaViewportAndParts = { view: { width: 1900, height: 90 }, parts: 6, isEndless: true }

/** Returns the visible parts from left to right. Fails if there is a gap. */
function seen(
  panorama: PanoramaViewportAndParts,
  x: number,
  scale: number,
  places: readonly number[],
): readonly number[] {
  const width = getPanoramaPartWidth(panorama) * scale
  // Places are in unzoomed pixels, so they are scaled before `x` is added. The remainder maps
  // copies back to their part: with 6 parts, index 7 is part 1.
  const visible = places
    .map((place, at) => ({ part: at % panorama.parts, left: place * scale + x }))
    .filter(({ left }) => left < panorama.view.width && left + width > 0)
    .sort((a, b) => a.left - b.left)
  // An empty list fails here as well, because undefined can't pass the comparison.
  expect(visible[0]?.left).toBeLessThanOrEqual(0)
  expect((visible.at(-1)?.left ?? 0) + width).toBeGreaterThanOrEqual(panorama.view.width)
  return visible.map(({ part }) => part)
}

it.each([
  ['a phone', full, 1],
  ['a phone, zoomed in', full, 4],
  ['a very low window', flat, 1],
])('turns endlessly without a gap: %s', (_, panorama, scale) => {
  // `turned` counts parts. Steps of 0.5 from -30.25 never land on a whole number, so no part edge
  // lies exactly on the left edge of the view.
  const width = getPanoramaPartWidth(panorama) * scale
  for (let turned = -30.25; turned <= 30; turned += 0.5) {
    const at = { x: -turned * width, y: 0, scale }
    const parts = seen(panorama, at.x, scale, getPanoramaPartPositions(panorama, at, at))
    // The remainder keeps its sign in JavaScript, hence the added 6. For -30.25 the floor is -31,
    // the remainder -1, and the expected part 5.
    expect(parts[0]).toBe(((Math.floor(turned) % 6) + 6) % 6)
    // Neighbors must follow each other and wrap around, as in 5, 0, 1.
    expect(parts).toEqual(parts.map((_, index) => ((parts[0] ?? 0) + index) % 6))
    // The same positions of the parts must cover the whole view before and after the longest possible fling.
    const thrown = { ...at, x: at.x - getMaxPanoramaFlingDistance(panorama, scale) }
    const places = getPanoramaPartPositions(panorama, at, thrown)
    seen(panorama, at.x, scale, places)
    seen(panorama, thrown.x, scale, places)
  }
  expect(countCopiesToFillView(full)).toBe(1)
})

it('stops a 180° panorama at both ends, and centers one that is narrower than the view', () => {
  // A negative offset at which the right edge of the last part meets the right edge of the view.
  const end = phone.width - 3 * getPanoramaPartWidth(half)
  expect(clampPanoramaPosition({ x: 50, y: 0, scale: 1 }, half).x).toBe(0)
  // `y` returns to 0 because an unzoomed panorama exactly fills the height.
  expect(clampPanoramaPosition({ x: -9000, y: 10, scale: 1 }, half)).toEqual({ x: end, y: 0, scale: 1 })
  // Only the width of the view changes, so the parts keep their size and the spare width is split
  // equally between both sides.
  const wide = { ...half, view: { width: 3000, height: 390 } }
  expect(clampPanoramaPosition({ x: 0, y: 0, scale: 1 }, wide).x).toBeCloseTo(
    (3000 - 3 * getPanoramaPartWidth(half)) / 2,
  )
})
