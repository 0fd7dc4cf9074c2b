/*
 * Runs GeoJsonMapSource against a fake engine source that logs the IDs it receives. One test
 * follows a connected source through successive lists; in the other, the source appears only after
 * the first list.
 */
import type { GeoJSONSource } from 'maplibre-gl'
import { expect, it } from 'vitest'
import { createGeoJsonFeature, GeoJsonMapSource } from './feature_source'

interface Pin {
  readonly id: string
  readonly lon: number
}

const drawPin = ({ id, lon }: Pin) => createGeoJsonFeature(id, { type: 'Point', coordinates: [lon, 0] }, {})

/** Records what is sent to the engine. */
function engine() {
  // The shape of an entry tells which call made it: an object with `add` and `remove` comes from
  // `updateData`, a bare array of IDs from `setData`.
  const updates: unknown[] = []
  const source = {
    updateData: async ({ add, remove }: { add: { id: string }[]; remove: string[] }) =>
      void updates.push({ add: add.map(({ id }) => id), remove }),
    setData: async ({ features }: { features: { id: string }[] }) => void updates.push(features.map(({ id }) => id)),
  }
  return { updates, source: source as unknown as GeoJSONSource }
}

it('sends only changes to the engine', () => {
  const pins = new GeoJsonMapSource(drawPin)
  const { updates, source } = engine()
  pins.connect(
    () => source,
    () => {},
  )
  pins.show([
    { id: '007', lon: 1 },
    { id: 'b', lon: 1 },
  ])
  pins.show([
    { id: '007', lon: 1 },
    { id: 'c', lon: 1 },
  ])
  pins.show([
    { id: '007', lon: 2 },
    { id: 'c', lon: 1 },
  ])
  // Equal values in new objects count as unchanged, so this call adds no fourth entry to
  // `updates`.
  pins.show([
    { id: '007', lon: 2 },
    { id: 'c', lon: 1 },
  ])
  expect(updates).toEqual([
    { add: ['007', 'b'], remove: [] },
    { add: ['c'], remove: ['b'] },
    { add: ['007'], remove: [] },
  ])
})

it('sends all data once if the engine has missed changes', () => {
  const pins = new GeoJsonMapSource(drawPin)
  const { updates, source } = engine()
  let currentSource: GeoJSONSource | undefined
  pins.connect(
    () => currentSource,
    () => {},
  )
  pins.show([{ id: 'a', lon: 1 }])
  currentSource = source
  pins.resendIfOutdated()
  // The first call has cleared the outdated mark, so this one sends nothing.
  pins.resendIfOutdated()
  expect(updates).toEqual([['a']])
})
