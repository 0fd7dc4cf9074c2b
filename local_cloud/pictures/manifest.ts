import { readFileSync } from 'node:fs'

export type Site = 'creek' | 'ridge' | 'feeder' | 'plot' | 'trail' | 'pines' | 'gate' | 'pond'
export type Season = 'winter' | 'spring' | 'summer' | 'autumn'
export type Daylight = 'day' | 'twilight' | 'infrared'

/** Named like the app's animal tags; a fawn is a `deer`. */
export type Animal =
  | 'whiteTailBuck'
  | 'whiteTailDoe'
  | 'deer'
  | 'turkeyTom'
  | 'turkeyHen'
  | 'fox'
  | 'raccoon'
  | 'coyote'
  | 'hog'
  | 'bearBlack'
  | 'human'

/** Fractions of the picture's width and height, from its upper left corner. */
export interface Box {
  x: number
  y: number
  width: number
  height: number
}

export interface Subject {
  animal: Animal
  count: number
  /** Around all animals of this kind. */
  box: Box
  /** Around each one. */
  each: Box[]
}

interface Recording {
  name: string
  site: Site
  season: Season
  light: Daylight
  /** "HH:MM" */
  clock: string
  temperatureF: number
  /** The moon phase in eighths of its cycle: 0 new, 2 first quarter, 4 full, 6 last quarter. */
  moonPhase: number
  subjects: Subject[]
  /** File names within `files/`. */
  file: string
  thumb: string
  /** Size of `file`. */
  bytes: number
}

interface Photo extends Recording {
  kind: 'photo'
  /** The colorized version of a night photo. */
  colorized?: string
}

interface Video extends Recording {
  kind: 'video'
  poster: string
  /** Small still images after the poster. The app shows them as a series until the user requests the video. */
  later: string[]
  seconds: number
}

interface PanoramaPart extends Recording {
  kind: 'panorama part'
}

export type Picture = Photo | Video | PanoramaPart

export const picturesFolder = new URL('./files/', import.meta.url)

export function readPictures(): Picture[] {
  return JSON.parse(readFileSync(new URL('./manifest.json', import.meta.url), 'utf8')) as Picture[]
}
