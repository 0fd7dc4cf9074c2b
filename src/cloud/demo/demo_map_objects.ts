// Markers, lines and areas around the demo's two cameras.

const observed = (daysAgo: number) => {
  // The result is local wall-clock time without a zone or offset. Only the hour and minute are
  // replaced, so the seconds are those of the moment when this module was loaded, as in 06:40:37.
  const day = Temporal.Now.plainDateTimeISO().subtract({ days: daysAgo })
  return day.with({ hour: 6, minute: 40 }).toString({ smallestUnit: 'second' })
}

/**
 * Meant to be spread into a map object. The extra fields come last, so an imageInfo in them
 * replaces the empty default list, as for the harvested buck.
 */
const about = (story: string, daysAgo: number, more = {}) => ({
  advancedInfo: { observedDate: observed(daysAgo), story, imageInfo: [], ...more },
})

/**
 * The preview and the full picture share one file.
 */
const photo = {
  imageId: 'photo_of_harvest',
  awsKey: '',
  thumbnailPreSignedURL: 'assets/demo/buck.jpg',
  imagePreSignedURL: 'assets/demo/buck.jpg',
}

/**
 * Each category starts with its group name and an underscore, which filterDemoMapObjects relies
 * on. A marker's details are looked up by markerId as the last part of a URL, and the first match
 * wins, so the IDs must be unique and free of slashes.
 */
export const demoMarkers = [
  {
    markerId: 'Stands_1',
    name: 'Creek stand',
    category: 'Stands_HangOnStand',
    color: 'ffff1be9',
    fillColor: 'ffffffff',
    fillOpacity: 1,
    latitude: 32.0093,
    longitude: -99.9932,
    ...about('Only with a south wind.', 40),
  },
  {
    markerId: 'Harvests_2',
    name: 'Ten-pointer',
    category: 'Harvests_BigGame_Buck',
    color: 'ffff621b',
    fillColor: 'ffffffff',
    fillOpacity: 1,
    latitude: 32.0111,
    longitude: -99.9921,
    ...about('Came up from the creek at first light.', 21, {
      estimatedAge: 5,
      weight: 186,
      weaponUsed: 'Bow',
      imageInfo: [photo],
    }),
  },
  {
    markerId: 'PropertyAttributes_3',
    name: 'South gate',
    category: 'PropertyAttributes_Gate',
    color: 'ff77ff1b',
    fillColor: 'ffffffff',
    fillOpacity: 1,
    latitude: 32.0066,
    longitude: -99.9907,
    ...about('', 90),
  },
]

/**
 * Shapes are well-known text, which puts longitude before latitude, so -99.9907 32.0066 is the
 * position of the south gate. The trail runs from there to the creek stand; when one of these
 * markers moves, the end of the line must move too.
 */
export const demoMapLinesAndAreas = [
  {
    markerId: 'MapTools_4',
    name: 'Way to the stand',
    category: 'MapTools_Line_Trail',
    color: 'ffebae38',
    fillOpacity: 0.5,
    size: 1,
    mapToolCategory: 'Other',
    shape: 'LINESTRING (-99.9907 32.0066, -99.9915 32.0079, -99.9928 32.0086, -99.9932 32.0093)',
    ...about('', 40),
  },
  {
    markerId: 'MapTools_5',
    name: 'Clover plot',
    category: 'MapTools_Area_FoodPlot',
    color: 'ff38eb55',
    fillOpacity: 0.5,
    size: 1,
    mapToolCategory: 'Other',
    shape: 'POLYGON ((-99.9934 32.0121, -99.9917 32.0121, -99.9915 32.0132, -99.9931 32.0134, -99.9934 32.0121))',
    ...about('Sown in August.', 120),
  },
]

/**
 * The ring must end with its first point to form a valid polygon. Area and share are fixed at 2.6
 * and 50 percent, which adds up to 100 only because the plot has exactly two soils. Their rings
 * meet along the edge from -99.9925 32.0121 to -99.9923 32.0133.
 */
const soil = (orderNumber: number, muName: string, color: string, drainage: string, ring: string) => ({
  orderNumber,
  soilOrder: 'Mollisols',
  label: `S${orderNumber}`,
  area: 2.6,
  percentArea: 50,
  muName,
  floodingFrequency: 'None',
  availableWaterStorage: '15.4',
  bedrockDepth: 'Deeper than 200 cm',
  waterTableDepth: 'Deeper than 200 cm',
  waterTableDepthAprJun: 'Deeper than 200 cm',
  hydricClassification: '0%',
  farmlandClass: 'All areas are prime farmland',
  drainageClassDominantCondition: drainage,
  drainageClassWettestComponent: drainage,
  color,
  wkt: `POLYGON ((${ring}))`,
})

/** Soils of the clover plot, the demo's only area. */
export const demoMapAreaSoilData = {
  lastUpdated: '2024-09-10T00:00:00',
  soils: [
    soil(
      1,
      'Clay loam, 0 to 1 percent slopes',
      'a0522d',
      'Well drained',
      '-99.9934 32.0121, -99.9925 32.0121, -99.9923 32.0133, -99.9931 32.0134, -99.9934 32.0121',
    ),
    soil(
      2,
      'Silty clay, occasionally flooded',
      '6b8e23',
      'Moderately well drained',
      '-99.9925 32.0121, -99.9917 32.0121, -99.9915 32.0132, -99.9923 32.0133, -99.9925 32.0121',
    ),
  ],
}

/**
 * Each key becomes a category of its own, and each value a category below it.
 */
const kinds: Readonly<Record<string, readonly string[]>> = {
  Harvests: ['Buck', 'Doe', 'Turkey'],
  Sightings: ['Buck', 'Doe', 'Coyote'],
  PropertyAttributes: ['Gate', 'Parking', 'Hazard'],
  Stands: ['HangOnStand', 'GroundBlind', 'ClimberStand'],
  MapTools_Line: ['Trail', 'Fence', 'Road'],
  MapTools_Area: ['FoodPlot', 'Boundary', 'Water'],
}

/**
 * The display name is the part after the last underscore, with a space before each inner capital.
 * The lookahead keeps that capital: Stands_HangOnStand becomes "Hang On Stand".
 */
const entry = (category: string, parentCategory: string | null) => {
  const last = category.split('_').at(-1) ?? category
  return { category, parentCategory, displayName: last.replace(/([a-z])(?=[A-Z])/g, '$1 ') }
}

/**
 * Adds a middle part to the names, as in Harvests_BigGame_Buck. That part gets no entry of its
 * own: the parent of this category is Harvests.
 */
const inGroups: Readonly<Record<string, string>> = { Harvests: 'BigGame_', Sightings: 'BigGame_' }

/**
 * A tree as a flat list, linked by parentCategory, with parents before their children.
 */
export const demoMapObjectCategories = [
  entry('All', null),
  entry('MapTools', null),
  ...Object.entries(kinds).flatMap(([kind, below]) => [
    entry(kind, kind.startsWith('MapTools') ? 'MapTools' : null),
    ...below.map(each => entry(`${kind}_${inGroups[kind] ?? ''}${each}`, kind)),
  ]),
]

/**
 * The body must be an object. Without a list of categories nothing is wanted, and both results are
 * empty.
 */
export function filterDemoMapObjects(body: unknown) {
  const wanted = (body as { Categories?: readonly string[] }).Categories ?? []
  // A wanted category includes everything below it, so MapTools selects the trail and the clover
  // plot. The underscore makes the prefix end at a whole name part.
  const isWanted = ({ category }: { readonly category: string }) =>
    wanted.some(each => each === 'All' || category === each || category.startsWith(`${each}_`))
  return { markers: demoMarkers.filter(isWanted), mapTools: demoMapLinesAndAreas.filter(isWanted) }
}
