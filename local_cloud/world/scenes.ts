import type { Animal, Picture, Season, Site, Subject } from '../pictures/manifest'

/** A photo, video or panorama that was made in advance. The simulated cameras at its site can "take" it. */
export interface Scene {
  readonly name: string
  readonly kind: 'photo' | 'video' | 'panorama'
  readonly site: Site
  readonly season: Season
  readonly isNight: boolean
  /** The time in the photo's information bar, in minutes after midnight. */
  readonly clock: number
  readonly temperatureF: number
  readonly moonPhase: number
  readonly subjects: readonly Subject[]
  /** The tags that the animal recognition adds. */
  readonly tags: readonly string[]
  readonly pictures: readonly Picture[]
}

export const tagNames: Readonly<Record<Animal, string>> = {
  whiteTailBuck: 'White Tail Buck',
  whiteTailDoe: 'White Tail Doe',
  deer: 'Deer',
  turkeyTom: 'Turkey Tom',
  turkeyHen: 'Turkey Hen',
  fox: 'Fox',
  raccoon: 'Raccoon',
  coyote: 'Coyote',
  hog: 'Hog',
  bearBlack: 'Bear Black',
  human: 'Human',
}

export function toScenes(pictures: readonly Picture[]): Scene[] {
  const parts = pictures.filter(({ kind }) => kind === 'panorama part')
  const single = pictures.filter(({ kind }) => kind !== 'panorama part')
  return [...single.map(picture => [picture]), parts].flatMap(toScene)
}

function toScene(pictures: readonly Picture[]): Scene[] {
  const [first] = pictures
  if (!first) return []
  const [hours = 0, minutes = 0] = first.clock.split(':').map(Number)
  const { name, site, season, light, temperatureF, moonPhase } = first
  const subjects = pictures.flatMap(picture => picture.subjects)
  return [
    {
      name,
      kind: first.kind === 'panorama part' ? 'panorama' : first.kind,
      site,
      season,
      isNight: light === 'infrared',
      clock: hours * 60 + minutes,
      temperatureF,
      moonPhase,
      subjects,
      tags: [...new Set(subjects.map(({ animal }) => tagNames[animal]))],
      pictures,
    },
  ]
}

const seasons: readonly Season[] = ['winter', 'spring', 'summer', 'autumn']

export function seasonAt(wall: number): Season {
  const month = new Date(wall).getUTCMonth()
  return seasons[Math.floor(((month + 1) % 12) / 3)] ?? 'winter'
}

interface Viewpoint {
  readonly site?: Site | undefined
  readonly latitude: number
  readonly longitude: number
}

/**
 * Returns the scenes (prepared photos, videos and panoramas) that fit a camera's site and the season. Otherwise, the
 * photos of one day could show both snow and green leaves.
 */
export function scenesFor(scenes: readonly Scene[], { site, latitude, longitude }: Viewpoint, season: Season): Scene[] {
  const ofSite = scenes.filter(scene => scene.site === site)
  const isNorthWoods = latitude > 45 && longitude < 0
  // Only the north has snow. Elsewhere, winter looks like autumn.
  const matchingSeasons = season === 'winter' && !isNorthWoods ? similarSeasons.autumn : similarSeasons[season]
  return ofSite.filter(scene => matchingSeasons.includes(scene.season))
}

/** Which seasons look alike, so that their scenes can be mixed. */
const similarSeasons: Readonly<Record<Season, readonly Season[]>> = {
  winter: ['winter'],
  spring: ['spring', 'summer'],
  summer: ['spring', 'summer'],
  autumn: ['autumn'],
}
