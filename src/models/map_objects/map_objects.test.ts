/*
 * Checks how map objects are read from server data, written back and colored, and how categories
 * are merged and grouped. The marker and the tool below are raw input: tests override single
 * fields, parse the result with the schema and compare what comes out. The category tests share
 * one tree, which the tested functions only read.
 */
import { describe, expect, it } from 'vitest'
import * as z from 'zod/mini'
import { createLenientListSchema } from '../json_schemas'
import { convertArgbToCssColor } from './argb_color'
import {
  buildMapObjectCategoryTree,
  type CategoryNode,
  getLowestLevelCategories,
  getMapObjectCategoryGroups,
  isSelectedIn,
  mergeFullySelectedSubcategories,
  restrictSelection,
} from './map_object_categories'
import { getMapShapeColors, getMapShapeKind, getMapShapeSubtype, MapShape, serializeMapShape } from './map_shape'
import { MarkerModel, serializeMarker } from './marker_model'
import { parseMarkerKind, serializeMarkerKind } from './marker_types'

/**
 * The color has upper case letters and no opacity, so parsing must turn it into `ffff621b`.
 */
const marker = {
  markerId: 'm1',
  name: 'Stand',
  color: 'FF621B',
  fillColor: 'ffffffff',
  fillOpacity: 1,
  category: 'Stands_HangOnStand',
  latitude: 45.5,
  longitude: -93,
}
/**
 * The color differs from that of the fence subtype, `ff9c27b0`, so a test can tell which of the
 * two was used.
 */
const tool = {
  markerId: 't1',
  name: '',
  color: '00ff00',
  category: 'MapTools_Line_Fence',
  shape: '',
  mapToolCategory: 'Other',
}

describe('markers', () => {
  it('are only omitted if they have no position', () => {
    // Color and name have fallbacks, but latitude is required, so the third marker fails and the
    // lenient list drops it.
    const read = z.parse(createLenientListSchema(MarkerModel, 'marker'), [
      { ...marker, color: 'red' },
      { ...marker, name: null },
      { ...marker, latitude: null },
    ])
    expect(read).toMatchObject([{ color: 'ff9e9e9e' }, { name: '', color: 'ffff621b' }])
  })

  it('refer to photos by ID, and have a local time without a time zone', () => {
    const infoOf = (observedDate: string, imageInfo: unknown) =>
      z.parse(MarkerModel, { ...marker, advancedInfo: { observedDate, imageInfo, weaponUsed: 'ShotGun' } })
    // The offset is cut off without shifting the time, so all four variants give the same result.
    for (const offset of ['', 'Z', '+01:00', '-05:00']) {
      expect(infoOf(`2023-11-05T17:45:00${offset}`, []).advancedInfo?.observedDate).toBe('2023-11-05T17:45:00')
    }
    const photo = { imageId: 'b2', awsKey: 'key', imagePreSignedURL: 'https://a' }
    // The photos come as an ID and as an object, and both are written as IDs. Missing details must
    // be written as null.
    expect(serializeMarker(infoOf('2023-11-05T17:45:00', ['a1', photo])).advancedInfo).toEqual({
      estimatedAge: null,
      observedDate: '2023-11-05T17:45:00',
      quantity: null,
      story: null,
      weight: null,
      weaponUsed: 'ShotGun',
      imageInfo: ['a1', 'b2'],
    })
  })

  it.each([
    ['harvests', 'buck', 'Harvests_BigGame_Buck'],
    ['sightings', 'turkey', 'Sightings_WaterfowlAndUplandBirds_Turkey'],
    ['trailCams', 'trailCam360', 'TrailCams_360TrailCam'],
    ['turkey', 'turkeyTracks', 'Turkey_Tracks'],
    ['weather', 'rainStation', 'Weather_RainStation'],
    ['custom', 'custom1', 'Custom_Custom1'],
  ] as const)('have a category of %s and %s in the format %s', (type, subtype, written) => {
    // Harvests and sightings have the group as a middle part; the other types have two parts.
    // `trailCam360` and `turkeyTracks` also check the names that differ on the server.
    expect(serializeMarkerKind(type, subtype)).toBe(written)
    expect(parseMarkerKind(written)).toEqual({ type, subtype })
  })

  it('have colors in CSS format', () => {
    // The opacity moves from the front to the end. Half of 255 is 127.5, rounded to 128, which is
    // `80` in hexadecimal.
    expect([
      convertArgbToCssColor('ffff621b'),
      convertArgbToCssColor('ffff621b', 0.5),
      convertArgbToCssColor('80ff621b', 0),
    ]).toEqual(['#ff621bff', '#ff621b80', '#ff621b00'])
  })
})

describe('lines and areas', () => {
  const shapeOf = (category: string, shape: string) =>
    serializeMapShape(z.parse(MapShape, { ...tool, category, shape })).shape

  it('keep their shape, with decimals in each number', () => {
    // Whole numbers have to keep their decimal, as in `-93.0`, or the comparison of the texts
    // fails.
    const line = 'LINESTRING (-93.25 45.5, -93.0 45.0)'
    const area = 'POLYGON ((-93.0 45.0, -92.5 45.0, -92.5 45.5, -93.0 45.0))'
    expect(shapeOf('MapTools_Line_Fence', line)).toBe(line)
    expect(shapeOf('MapTools_Area_Water', area)).toBe(area)
    // The empty text and `EMPTY` return before the parser is called; `no shape` reaches it and
    // must still end without points.
    for (const nothing of ['', 'no shape', 'LINESTRING EMPTY']) expect(shapeOf('MapTools_Area_Water', nothing)).toBe('')
  })

  it('have the color of their subtype, but soils and recorded paths have their own', () => {
    const read = (more: object) => z.parse(MapShape, { ...tool, ...more })
    expect(getMapShapeColors(read({})).color).toBe('ff9c27b0')
    // A recorded path takes only its line color from the object. The soil area in the next check
    // has no fill color, so its line color is used for the fill too.
    expect(getMapShapeColors(read({ mapToolCategory: 'TrackPath' })).color).toBe('ff00ff00')
    expect(getMapShapeColors(read({ mapToolCategory: 'Soil' })).fillColor).toBe('ff00ff00')
    // `Blob` is neither line nor area, so the subtype is looked up among those of areas, and
    // becomes `other`.
    const odd = read({ category: 'MapTools_Blob' })
    expect([getMapShapeKind(odd), getMapShapeSubtype(odd)]).toEqual([undefined, 'other'])
  })
})

describe('categories', () => {
  const entry = (category: string, parentCategory?: string) => ({ category, parentCategory, displayName: category })
  // Has six leaves at different depths. `B` and `MapTools_Area` are leaves directly below nodes
  // whose other children have subcategories.
  const tree = buildMapObjectCategoryTree([
    entry('All'),
    entry('A'),
    entry('A_1', 'A'),
    entry('A_2', 'A'),
    entry('B'),
    entry('MapTools'),
    entry('MapTools_Line', 'MapTools'),
    entry('MapTools_Line_Trail', 'MapTools_Line'),
    entry('MapTools_Line_Other', 'MapTools_Line'),
    entry('MapTools_Area', 'MapTools'),
  ])
  // Selects all leaves except these. IDs of categories with children have no effect here, since
  // the function is asked about leaves only.
  const without = (...ids: string[]) =>
    mergeFullySelectedSubcategories(tree, ({ id }: CategoryNode) => !ids.includes(id))

  it('are selected with the shortest list of names, including those without children', () => {
    expect(without()).toEqual(['All'])
    // One missing leaf splits both `A` and the root, while `B` and `MapTools` stay whole.
    expect(without('A_2')).toEqual(['A_1', 'B', 'MapTools'])
    expect(without('MapTools_Line_Trail')).toEqual(['A', 'B', 'MapTools_Line_Other', 'MapTools_Area'])
    // The root is selected, but can't be returned, because the leaves of `MapTools` are filtered
    // out.
    expect(restrictSelection(tree, ['All'], 'markers')).toEqual(['A', 'B'])
    expect(restrictSelection(tree, ['All'], 'tools')).toEqual(['MapTools'])
    expect(restrictSelection(tree, [], 'tools')).toEqual([])
  })

  it('are divided into groups that contain all of them', () => {
    const groups = getMapObjectCategoryGroups(tree)
    expect(groups.map(({ node, leaves }) => [node.id, leaves.length])).toEqual([
      ['A', 2],
      ['B', 1],
      ['MapTools_Line', 2],
      ['MapTools_Area', 1],
    ])
    // Also compares the order: the groups must follow the order of the tree.
    expect(groups.flatMap(({ leaves }) => leaves)).toEqual(getLowestLevelCategories(tree))
    expect(getLowestLevelCategories(tree).filter(leaf => isSelectedIn(leaf, ['MapTools']))).toHaveLength(3)
  })

  it('get a placeholder for a missing parent, and require a root', () => {
    // `C` isn't in the list, so a node is made for it below the root. Otherwise `C_2` couldn't be
    // reached from there.
    const odd = buildMapObjectCategoryTree([entry('All'), entry('C_1', 'C'), entry('C_2', 'C')])
    expect(mergeFullySelectedSubcategories(odd, ({ id }) => id !== 'C_1')).toEqual(['C_2'])
    expect(() => buildMapObjectCategoryTree([entry('A')])).toThrow('All')
  })
})
