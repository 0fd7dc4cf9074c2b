/*
 * Checks how shapes are stacked and validated, how a style becomes an overlay, and how a drawing
 * reacts to taps, drags and undo. No map is needed: the shapes are plain objects, and the
 * `DrawingManager` gets callbacks that count its points and record its camera moves.
 */
import { describe, expect, it } from 'vitest'
import { isValidCoordinatePair } from '../../models/location_coordinates'
import { assignAreaStackingLevels } from './area_levels'
import { generateZIndex, nextZIndex, stripPrefix } from './map_drawing_order'
import { isDrawableLine, isDrawablePolygon } from './shape_models'
import { DrawingManager } from './user_drawing_manager'
import { createOverlayFromMapStyle } from './vector_overlay'

/**
 * Lists the four corners of a square of one degree, without repeating the first. Two such squares
 * overlap if their origins differ by less than 1 in both directions, which the stacking test uses.
 */
const square = (lon: number, lat: number) => [
  { lon, lat },
  { lon: lon + 1, lat },
  { lon: lon + 1, lat: lat + 1 },
  { lon, lat: lat + 1 },
]

describe('z-indexes of shapes', () => {
  it('places new shapes above all others of their kind', () => {
    // Without other shapes, numbering starts right after the prefix followed by seven zeros: 30
    // leads to 300000001. Otherwise the result is one above the highest z-index.
    expect(nextZIndex([], 30, 'none', 0)).toBe(300000001)
    expect(nextZIndex([{ weight: 0, zIndex: 300000005 }], 30, 'none', 0)).toBe(300000006)
    expect(nextZIndex([], 40, 'none', 0)).toBe(400000001)
  })

  it('places larger shapes below smaller ones if sorted by weight', () => {
    const small = generateZIndex([], 30, 100)
    const large = generateZIndex([{ weight: 100, zIndex: small }], 30, 1e6)
    expect(large).toBeLessThan(small)
    // For equal weights, the new shape goes above the existing one.
    expect(generateZIndex([{ weight: 100, zIndex: small }], 30, 100)).toBe(small + 1)
    expect(() => generateZIndex([], 30, -1)).toThrow('negative')
    // A number without the prefix stays the same, and so does a number that consists of nothing
    // but the prefix.
    expect([stripPrefix(300001234, 30), stripPrefix(1234, 30), stripPrefix(30, 30)]).toEqual([1234, 1234, 30])
  })

  it('places an area one level above those it covers, and separate areas on the same level', () => {
    // The areas are deliberately not listed by z-index. `middle` overlaps `low`, and `top`
    // overlaps both, which gives the levels 0, 1 and 2. `far` has the highest z-index but overlaps
    // nothing, so it stays at level 0.
    const areas = [
      { id: 'low', zIndex: 1, points: [square(0, 0)] },
      { id: 'far', zIndex: 9, points: [square(50, 50)] },
      { id: 'top', zIndex: 8, points: [square(0.5, 0.5)] },
      { id: 'middle', zIndex: 5, points: [square(0.2, 0.2)] },
    ]
    const levels = [...assignAreaStackingLevels(areas)].map(([{ id }, level]) => [id, level])
    expect(Object.fromEntries(levels)).toEqual({ low: 0, far: 0, middle: 1, top: 2 })
  })
})

it('rejects shapes with invalid coordinates, and areas with a hole outside the outline', () => {
  const area = { id: 'field', points: [square(0, 0)] }
  const nowhere = { lon: Number.NaN, lat: 0 }
  expect(isDrawablePolygon(area)).toBe(true)
  // One invalid corner is enough to reject the whole area, although the other four are fine.
  expect(isDrawablePolygon({ ...area, points: [[...square(0, 0), nowhere]] })).toBe(false)
  expect(isDrawablePolygon({ ...area, points: [square(0, 0), square(5, 5)] })).toBe(false)
  expect(isDrawableLine({ id: 'path', points: [...square(0, 0), nowhere] })).toBe(false)
  // A longitude of 181 is accepted, while a latitude of 91 is not.
  expect([{ lon: 181, lat: 5 }, nowhere, { lon: 0, lat: 91 }].map(isValidCoordinatePair)).toEqual([true, false, false])
})

it('leaves out the base map’s layers and sources when it shows a style as an overlay', () => {
  // `hills` reads the source `mapbox` and is left out along with it, as is `background`. Only
  // `composite` and its two layers remain, with `v_` in front of their IDs.
  const document = {
    version: 8 as const,
    sources: { mapbox: { type: 'vector' as const }, composite: { type: 'vector' as const } },
    layers: [
      { id: 'background', type: 'background' as const },
      { id: 'hills', type: 'line' as const, source: 'mapbox' },
      { id: 'roads', type: 'line' as const, source: 'composite' },
      { id: 'names', type: 'symbol' as const, source: 'composite' },
    ],
  }
  const all = createOverlayFromMapStyle('v', document, {})
  expect(Object.keys(all.sources)).toEqual(['v_composite'])
  expect(all.layers.map(({ id }) => id)).toEqual(['v_roads', 'v_names'])
  expect(createOverlayFromMapStyle('v', document, { visible_layers: ['names'] }).layers).toHaveLength(1)
  // Once all layers of a source are hidden, the source is left out as well.
  expect(createOverlayFromMapStyle('v', document, { hidden_layers: ['composite.'] })).toEqual({
    sources: {},
    layers: [],
  })
})

describe('DrawingManager', () => {
  // The model is just the number of points, so `finish` returns a number here. `moves` collects
  // the points to which the manager wants to move the camera.
  const start = (kind: 'polygon' | 'polyline' = 'polygon') => {
    const moves: unknown[] = []
    const drawing = new DrawingManager(
      kind,
      {},
      ({ points }) => points.length,
      point => moves.push(point),
    )
    return { drawing, moves, count: () => drawing.state.value.points.length }
  }
  const [a, b, c, d] = [
    { lon: 0, lat: 0 },
    { lon: 1, lat: 0 },
    { lon: 1, lat: 1 },
    { lon: 0, lat: 1 },
  ] as const

  it('ignores repeated points, and includes the previewed point in the measures', () => {
    const { drawing, count } = start()
    for (const point of [a, a, b]) drawing.addCenterPoint(point)
    expect(count()).toBe(2)
    expect(drawing.measures.area).toBe(0)
    drawing.previewTo(c)
    // The preview `c` turns two corners into a triangle, which has an area. It is not a corner
    // yet, so `finish` below still returns 2.
    expect(drawing.measures.area).toBeGreaterThan(1e9)
    expect(drawing.finish()).toBe(2)
  })

  it('previews no point after a tap when the map is moved', () => {
    const { drawing, moves, count } = start()
    drawing.addCenterPoint(a)
    for (const point of [b, c]) drawing.addPoint(point)
    const { area } = drawing.measures
    // The last corner came from `addPoint`, so the preview is ignored and the area stays the same.
    // The undo then removes `c` without moving the camera.
    drawing.previewTo(d)
    expect([drawing.measures.area, drawing.state.value.preview]).toEqual([area, undefined])
    drawing.undo()
    expect([count(), moves]).toEqual([2, []])
  })

  it('detects immediately that the outline crosses itself', () => {
    const { drawing } = start()
    // In this order, the edge from `a` to `c` crosses the one from `b` to `d`. Swapping the two
    // middle corners below turns the outline into a plain square.
    for (const point of [a, c, b, d]) drawing.addPoint(point)
    expect(drawing.measures.isSelfCrossing).toBe(true)
    drawing.movePoint(1, b)
    drawing.movePoint(2, c)
    expect(drawing.measures.isSelfCrossing).toBe(false)
  })

  it('undoes one step for two quick taps', () => {
    const { drawing, moves, count } = start()
    for (const point of [a, b]) drawing.addCenterPoint(point)
    drawing.previewTo(c)
    // Both calls together only remove the preview and move the camera once, to `b`. The two
    // corners remain.
    drawing.undo()
    drawing.undo()
    expect(count()).toBe(2)
    expect(drawing.state.value.preview).toBeUndefined()
    expect(moves).toEqual([b])
  })

  it('undoes the whole drag of a corner as one step', () => {
    const { drawing, count } = start()
    for (const point of [a, b, c]) drawing.addPoint(point)
    // The returned function is called for each movement, but a single undo has to restore the
    // position from before the drag.
    const movePointTo = drawing.startPointDrag(1)
    for (const lon of [0.8, 0.9, 0.95]) movePointTo({ lon, lat: 0.5 })
    drawing.undo()
    expect(drawing.state.value.points).toEqual([a, b, c])
    expect(count()).toBe(3)
  })

  it('opens an area again with one undo, even if the user has tapped the first corner twice', () => {
    const { drawing } = start()
    for (const point of [a, b, c]) drawing.addPoint(point)
    drawing.close()
    // The second call must not add a step of its own, or the single undo would leave the area
    // closed.
    drawing.close()
    drawing.undo()
    expect(drawing.state.value).toMatchObject({ points: [a, b, c], isClosed: false })
  })

  it('rejects changes after it is finished', () => {
    const { drawing } = start('polyline')
    drawing.addPoint(a)
    drawing.finish()
    expect(() => drawing.addPoint(b)).toThrow('finished')
    expect(() => drawing.finish()).toThrow('finished')
    // Unlike the other changes, cancelling is still allowed now. `DrawingFactory` depends on this,
    // since it cancels the previous drawing even if that one is finished.
    drawing.cancel()
    expect(drawing.state.value.points).toEqual([])
  })
})
