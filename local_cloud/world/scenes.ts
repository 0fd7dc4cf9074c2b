import type { Animal, Picture, Season, Site, Subject } from '../pictures/manifest'

/** What a camera can see from where it hangs: one picture, one video, or the parts of one look around. */
export interface Scene {
  readonly name: string
  readonly kind: 'photo' | 'video' | 'panorama'
  readonly site: Site
  readonly season: Season
  readonly isNight: boolean
  /** Minutes after midnight, as the picture's information bar shows them. */
  readonly clock: number
  readonly temperatureF: number
  readonly moonPhase: number
  readonly subjects: readonly Subject[]
  /** What the recognition calls them. */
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

interface Outlook {
  readonly site?: Site | undefined
  readonly latitude: number
  readonly longitude: number
}

/** What a camera may see in a season: all pictures of one day fit together. */
export function scenesFor(scenes: readonly Scene[], { site, latitude, longitude }: Outlook, season: Season): Scene[] {
  const ofSite = scenes.filter(scene => scene.site === site)
  const isNorthWoods = latitude > 45 && longitude < 0
  // Elsewhere snow is gone before anybody has seen it.
  const looks = season === 'winter' && !isNorthWoods ? looksOf.autumn : looksOf[season]
  return ofSite.filter(scene => looks.includes(scene.season))
}

/** From spring to the end of summer everything is green. */
const looksOf: Readonly<Record<Season, readonly Season[]>> = {
  winter: ['winter'],
  spring: ['spring', 'summer'],
  summer: ['spring', 'summer'],
  autumn: ['autumn'],
}
