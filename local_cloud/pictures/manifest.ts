import { readFileSync } from 'node:fs'

export type Site = 'creek' | 'ridge' | 'feeder' | 'plot' | 'trail' | 'pines' | 'gate' | 'pond'
export type Season = 'winter' | 'spring' | 'summer' | 'autumn'
export type Daylight = 'day' | 'twilight' | 'infrared'

/** The animals in pictures, named like the app's tags for them. A fawn is a `deer`. */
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

/** A rectangle in a picture. The values are fractions of the picture's width and height, from the upper left corner. */
export interface Box {
  x: number
  y: number
  width: number
  height: number
}

export interface Subject {
  animal: Animal
  count: number
  /** The box around all animals of this kind together. */
  box: Box
  /** One box for each animal. */
  each: Box[]
}

interface Recording {
  name: string
  site: Site
  season: Season
  light: Daylight
  /** The time in the picture's information bar, as "HH:MM". */
  clock: string
  temperatureF: number
  /** The moon phase in eighths of its cycle: 0 new, 2 first quarter, 4 full, 6 last quarter. */
  moonPhase: number
  subjects: Subject[]
  /** The name of the photo or video in the folder `files/`, which also contains its smaller versions. */
  file: string
  thumb: string
  /** Size of `file` in bytes. */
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
