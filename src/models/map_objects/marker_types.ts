import { capitalize } from '../../utils/text'

/** Types of markers. `all` stands for the subtypes of every type. */
export const markerTypes = [
  'all',
  'custom',
  'harvests',
  'sightings',
  'propertyAttributes',
  'weather',
  'trailCams',
  'stands',
  'turkey',
  'other',
] as const
export type MarkerType = (typeof markerTypes)[number]

/** Subtypes by the heading under which they are listed. */
type SubtypeGroups = Readonly<Record<string, readonly string[]>>

const harvests: SubtypeGroups = {
  bigGame: ['bear', 'bigGame', 'buck', 'bullElk', 'cowElk', 'doe', 'moose', 'mountainGoat', 'pronghorn', 'sheep'],
  predatorsAndSmallGame: [
    'bobcat',
    'coyote',
    'fish',
    'fox',
    'hog',
    'mountainLion',
    'predator',
    'rabbit',
    'raccoon',
    'smallGame',
    'squirrel',
  ],
  waterfowlAndUplandBirds: ['chukar', 'ducks', 'geese', 'grouse', 'pheasant', 'quail', 'turkey', 'waterfowl'],
  other: ['alligator', 'other'],
}

const groups: Readonly<Record<Exclude<MarkerType, 'all'>, SubtypeGroups>> = {
  custom: { custom: ['custom1'] },
  harvests,
  sightings: harvests,
  propertyAttributes: {
    propertyAttributes: ['clubCamp', 'gate', 'hazard', 'parking', 'structure', 'travelObstacle'],
  },
  weather: { weather: ['weatherStation', 'rainStation'] },
  trailCams: { trailCams: ['trailCam', 'cellularCam', 'trailCam360'] },
  stands: { stands: ['climberStand', 'groundBlind', 'hangOnStand', 'leanerTripodStand', 'saddieTreeStand'] },
  turkey: {
    turkey: [
      'dustingArea',
      'feathers',
      'feedingArea',
      'gobbleHeard',
      'roostedGobbler',
      'roostingArea',
      'scat',
      'scratching',
      'setupLocation',
      'struttingArea',
      'turkeyTracks',
      'wingTipMarks',
    ],
  },
  other: { other: ['agricultureField', 'baitPile', 'feeder', 'foodSource', 'mineralLocation', 'trap'] },
}

const keysOf = (type: Exclude<MarkerType, 'all'>) => Object.values(groups[type]).flat()

/** Subtypes of a type. For `all`, custom markers come first. */
export function markerSubtypeKeys(type: MarkerType): SubtypeGroups {
  if (type !== 'all') return groups[type]
  const rest = (['harvests', 'stands', 'other', 'trailCams', 'propertyAttributes', 'turkey', 'weather'] as const)
    .flatMap(keysOf)
    .sort()
  return { all: [...keysOf('custom'), ...rest] }
}

/** Subtypes that have other names on the server. */
const wireNames: Readonly<Record<string, string>> = {
  trailCam: 'standard',
  trailCam360: '360TrailCam',
  turkeyTracks: 'tracks',
}
export const serializeMarkerSubtype = (subtype: string) => wireNames[subtype] ?? subtype

/** The subtype to use for each type if the server sends an unknown one. */
const fallbacks: Readonly<Record<MarkerType, string>> = {
  all: 'other',
  custom: 'custom1',
  harvests: 'other',
  sightings: 'other',
  propertyAttributes: 'clubCamp',
  weather: 'weatherStation',
  trailCams: 'trailCam',
  stands: 'other',
  turkey: 'dustingArea',
  other: 'agricultureField',
}

/** Default color of each type, for the pin and its label, as ARGB: the first two hex digits are the opacity. */
export const markerTypeColors: Readonly<Record<MarkerType, string>> = {
  all: 'ff808080',
  custom: 'ffffffff',
  harvests: 'ffff621b',
  sightings: 'ff1b77ff',
  propertyAttributes: 'ff77ff1b',
  weather: 'fffff61b',
  trailCams: 'ffa31bff',
  stands: 'ffff1be9',
  turkey: 'ffffcd1b',
  other: 'ff1bff88',
}

const realTypes = markerTypes.filter(type => type !== 'all')

/**
 * Returns the type that a subtype belongs to. Harvests and sightings have the same subtypes: for these, returns
 * harvests.
 */
export const getMarkerTypeOfSubtype = (subtype: string): MarkerType =>
  realTypes.find(type => keysOf(type).includes(subtype)) ?? 'other'

/** Returns the first `count` unused subtypes in alphabetical order. */
export const getMarkerSubtypesExcept = (
  inUse: readonly string[],
  count: number,
  types: readonly MarkerType[] = realTypes,
): readonly string[] =>
  [...new Set(types.flatMap(type => Object.values(markerSubtypeKeys(type)).flat()))]
    .filter(key => !inUse.includes(key))
    .sort()
    .slice(0, count)

/** Returns the server's name for a kind of marker, such as "Harvests_BigGame_Buck". */
export function serializeMarkerKind(type: MarkerType, subtype: string): string {
  if (type === 'all') return ''
  const groupOf = () => Object.entries(groups[type]).find(([, keys]) => keys.includes(subtype))?.[0] ?? 'other'
  const isOfType = keysOf(type).includes(subtype)
  const fallback = { trailCams: 'trailCam', turkey: 'turkeyTracks' }[type as string]
  const key = serializeMarkerSubtype(isOfType ? subtype : (fallback ?? subtype))
  const parts = type === 'harvests' || type === 'sightings' ? [type, groupOf(), key] : [type, key]
  return parts.map(capitalize).join('_')
}

interface MarkerCategory {
  readonly type: MarkerType
  readonly subtype: string
}

/** Parses a marker's category, such as "harvests_buck", in upper or lower case. */
export function parseMarkerKind(category: string): MarkerCategory {
  const parts = category.toLowerCase().split('_')
  const type = markerTypes.find(each => each.toLowerCase() === parts[0]) ?? 'other'
  const subtypes = type === 'all' ? [] : keysOf(type)
  const subtype = subtypes.find(each => serializeMarkerSubtype(each).toLowerCase() === parts.at(-1))
  return { type, subtype: subtype ?? fallbacks[type] }
}
