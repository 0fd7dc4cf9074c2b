import type { GeoJSONSource } from 'maplibre-gl'
import { expect, it } from 'vitest'
import { FeatureSource, toFeature } from './feature_source'

interface Pin {
  readonly id: string
  readonly lon: number
}

const drawPin = ({ id, lon }: Pin) => toFeature(id, { type: 'Point', coordinates: [lon, 0] }, {})

/** Notes what the engine is told. */
function engine() {
  const told: unknown[] = []
  const source = {
    updateData: async ({ add, remove }: { add: { id: string }[]; remove: string[] }) =>
      void told.push({ add: add.map(({ id }) => id), remove }),
    setData: async ({ features }: { features: { id: string }[] }) => void told.push(features.map(({ id }) => id)),
  }
  return { told, source: source as unknown as GeoJSONSource }
}

it('tells the engine only what has changed', () => {
  const pins = new FeatureSource(drawPin)
  const { told, source } = engine()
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
  pins.show([
    { id: '007', lon: 2 },
    { id: 'c', lon: 1 },
  ])
  expect(told).toEqual([
    { add: ['007', 'b'], remove: [] },
    { add: ['c'], remove: ['b'] },
    { add: ['007'], remove: [] },
  ])
})

it('brings all that the engine has missed', () => {
  const pins = new FeatureSource(drawPin)
  const { told, source } = engine()
  let live: GeoJSONSource | undefined
  pins.connect(
    () => live,
    () => {},
  )
  pins.show([{ id: 'a', lon: 1 }])
  live = source
  pins.catchUp()
  pins.catchUp()
  expect(told).toEqual([['a']])
})
