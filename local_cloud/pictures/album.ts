import type { Mood } from './lights'
import type { Animal, Season, Site } from './manifest'

/** An animal in front of the camera: `x` meters to the side, `z` meters away, and its pose. */
interface Actor {
  animal: Animal
  x: number
  z: number
  /** The animal's direction in degrees: 0 faces right, 90 the camera, 180 left, 270 away from the camera. */
  heading: number
  /** How far the animal lowers its head to graze: 0 is up, 1 is on the ground. */
  grazing?: number
  /** How far the head is turned to the side, in degrees. */
  look?: number
  /** The length of the animal's strides: 0 stands still, 1 takes long strides. */
  pace?: number
  /** How many strides the animal takes per second in videos. */
  strides?: number
}

export interface Shot {
  name: string
  site: Site
  season: Season
  mood: Mood
  clock: string
  temperatureF: number
  /** The moon phase in eighths of its cycle: 0 new, 4 full. */
  moonPhase: number
  cast: readonly Actor[]
  /** Whether this night photo also has a colorized version. */
  colorized?: boolean
}

export interface Clip extends Shot {
  seconds: number
}

type Action = Omit<Actor, 'animal' | 'x' | 'z' | 'heading'>
const actor =
  (animal: Animal) =>
  (x: number, z: number, heading: number, action: Action = {}): Actor => ({ animal, x, z, heading, ...action })

const buck = actor('whiteTailBuck')
const doe = actor('whiteTailDoe')
const fawn = actor('deer')
const tom = actor('turkeyTom')
const hen = actor('turkeyHen')
const fox = actor('fox')
const coyote = actor('coyote')
const raccoon = actor('raccoon')
const hog = actor('hog')
const bear = actor('bearBlack')
const person = actor('human')

type Row = readonly [
  season: Season,
  mood: Mood,
  clock: string,
  temperatureF: number,
  moonPhase: number,
  cast: readonly Actor[],
  colorized?: 'colorized',
]

const grazing = { grazing: 1, pace: 0.2 }
const walking = { pace: 0.8 }

const rows: Record<Site, readonly Row[]> = {
  creek: [
    ['summer', 'golden', '06:52', 64, 2, [doe(-1.2, 5.6, 10, { look: -20 }), fawn(0.9, 5.2, 20, walking)]],
    ['summer', 'infrared', '23:41', 68, 3, [raccoon(-0.5, 4.2, 35, walking), raccoon(0.9, 4.6, 20, walking)]],
    ['summer', 'sunny', '13:26', 84, 5, [bear(-0.2, 5.4, 165, walking)]],
    ['summer', 'infrared', '03:12', 61, 4, [buck(-0.4, 5, 125, { look: 15 })]],
    ['autumn', 'dawn', '07:08', 43, 6, [buck(0.1, 5.6, 185, walking)]],
    [
      'autumn',
      'overcast',
      '16:34',
      52,
      1,
      [tom(-1.4, 5.3, 15, walking), hen(0.1, 5.6, 5, grazing), hen(1.2, 5.2, 30, walking)],
    ],
    ['autumn', 'infrared', '21:19', 46, 2, [coyote(-0.2, 4.8, 170, walking)]],
    ['winter', 'infrared', '05:47', 21, 7, [doe(-0.9, 5.5, 25, { look: 25 }), doe(1, 6.6, 170, grazing)]],
  ],
  ridge: [
    ['autumn', 'golden', '08:04', 41, 3, [buck(0.3, 4.9, 20, { look: 30 })]],
    ['autumn', 'infrared', '01:36', 34, 4, [buck(0.4, 4.7, 35, { look: 25 })], 'colorized'],
    ['autumn', 'sunny', '11:47', 55, 2, [tom(0.2, 4.6, 50), hen(1.6, 5.4, 190, grazing), hen(-0.8, 6.1, 20, grazing)]],
    ['autumn', 'dusk', '18:02', 47, 5, [doe(-0.2, 5.2, 165, walking), doe(1.7, 6.2, 175, walking)]],
    ['autumn', 'infrared', '19:55', 42, 5, [bear(0.6, 5.6, 25, walking)]],
    ['spring', 'overcast', '09:31', 51, 1, [doe(0.4, 3.9, 200, { grazing: 0.9 })]],
    ['spring', 'infrared', '22:27', 45, 0, [fox(0.3, 3.6, 30, { look: 30 })]],
    ['winter', 'sunny', '14:18', 29, 6, [buck(0.5, 5.2, 155, walking)]],
  ],
  feeder: [
    [
      'summer',
      'golden',
      '19:38',
      79,
      4,
      [doe(0.5, 6.8, 20, grazing), doe(-1.6, 6, 15, { look: -30 }), fawn(-0.3, 5.4, 30, walking)],
    ],
    [
      'summer',
      'infrared',
      '22:08',
      72,
      5,
      [hog(0.6, 6.4, 15, grazing), hog(-1.2, 5.6, 10, walking), hog(2.4, 7, 190, grazing)],
    ],
    ['summer', 'sunny', '10:15', 81, 1, [tom(-0.6, 5.8, 30), tom(0.8, 6.4, 160)]],
    [
      'summer',
      'infrared',
      '02:53',
      66,
      6,
      [raccoon(0.4, 4.6, 25, grazing), raccoon(-0.7, 4.4, 160, { look: 20 }), raccoon(1.5, 5.2, 190)],
    ],
    ['summer', 'dusk', '20:44', 74, 3, [buck(0.1, 5.8, 20)]],
    ['autumn', 'dawn', '06:58', 39, 2, [buck(-0.9, 5.6, 15, walking), doe(1.2, 7.1, 20, grazing)]],
    ['autumn', 'overcast', '15:22', 58, 7, [person(-0.5, 7.2, 40, walking)]],
    ['autumn', 'infrared', '04:21', 36, 4, [buck(-0.1, 5.4, 30, grazing), doe(2, 7, 165, { look: 30 })], 'colorized'],
  ],
  plot: [
    ['spring', 'fog', '07:12', 48, 3, [doe(-0.8, 5.8, 10, { look: -40 }), doe(1.4, 7.4, 170, grazing)]],
    ['spring', 'sunny', '10:48', 63, 5, [tom(0, 5.2, 65), hen(-1.5, 6, 15, grazing), hen(1.6, 6.6, 200, grazing)]],
    ['spring', 'infrared', '00:38', 44, 0, [coyote(0.1, 5, 15, { look: 50 })]],
    ['summer', 'golden', '07:21', 66, 4, [buck(0.3, 5.7, 165, { look: -25 }), buck(-1.9, 7.8, 20, grazing)]],
    ['summer', 'infrared', '23:02', 70, 7, [doe(-0.8, 4.6, 30, { look: 30 }), fawn(0.7, 4.4, 150, { look: -10 })]],
    ['summer', 'sunny', '14:05', 88, 2, []],
    ['autumn', 'dusk', '18:11', 50, 6, [buck(-0.2, 5.5, 10, walking), doe(2.3, 7.6, 5, walking)]],
    [
      'autumn',
      'fog',
      '07:49',
      40,
      1,
      [hog(-1.1, 6, 10, walking), hog(0.7, 6.3, 5, walking), hog(2.2, 6.8, 15, walking)],
    ],
  ],
  trail: [
    ['winter', 'overcast', '08:37', 24, 3, [fox(-0.1, 3.5, 30, walking)]],
    ['winter', 'infrared', '18:49', 19, 4, [buck(-0.2, 4.7, 50, walking)]],
    ['autumn', 'sunny', '12:09', 51, 5, [doe(-0.3, 5, 160, { look: -35 }), doe(0.9, 7.6, 110)]],
    ['autumn', 'infrared', '03:28', 37, 4, [coyote(-0.2, 4, 40, walking)]],
    ['winter', 'dusk', '16:58', 26, 6, [doe(-0.5, 5.1, 15, walking)]],
    ['summer', 'sunny', '09:54', 73, 2, [person(0.2, 7.4, 75, walking)]],
    ['summer', 'infrared', '21:57', 67, 1, [bear(-0.3, 5.2, 45, walking)]],
    ['autumn', 'golden', '17:06', 54, 0, [buck(-0.3, 4.9, 35, walking)]],
  ],
  pines: [
    ['summer', 'overcast', '06:27', 58, 5, [bear(0.5, 5.2, 160, walking)]],
    ['summer', 'infrared', '00:14', 60, 6, [raccoon(0.2, 3.3, 150, walking)]],
    ['summer', 'golden', '19:49', 71, 2, [doe(0.5, 3.3, 150, { look: -20 })]],
    ['autumn', 'infrared', '05:33', 37, 3, [doe(-0.5, 4.9, 15, walking), doe(1.5, 6.4, 10, walking)]],
    ['autumn', 'dawn', '07:16', 40, 7, [buck(0.2, 5, 160)]],
    ['winter', 'overcast', '15:41', 27, 1, [tom(-0.7, 4.6, 15, walking), tom(0.7, 5.3, 10, walking)]],
    ['winter', 'infrared', '20:36', 16, 2, [fox(0.3, 3.5, 165, { look: -45 })]],
    ['spring', 'sunny', '11:22', 57, 4, [coyote(0.3, 4.6, 15, walking)]],
  ],
  gate: [
    ['autumn', 'sunny', '15:57', 61, 3, [person(0.3, 8, 75, walking)]],
    ['autumn', 'infrared', '20:11', 44, 4, [hog(-1.2, 5.7, 15, walking), hog(0.8, 6.2, 10, walking)]],
    [
      'autumn',
      'dawn',
      '07:02',
      38,
      5,
      [doe(-0.9, 6, 20, { look: 30 }), doe(0.9, 6.7, 15, grazing), doe(2.3, 8, 170, grazing)],
    ],
    ['autumn', 'infrared', '02:06', 33, 2, [buck(-1.5, 4.5, 10, walking)]],
    ['summer', 'sunny', '12:42', 86, 6, []],
    ['summer', 'dusk', '20:52', 75, 1, [fox(0.2, 4.5, 20, walking)]],
    ['summer', 'infrared', '04:44', 63, 7, [coyote(-0.9, 5.1, 10, walking), coyote(1, 5.9, 5, walking)]],
    [
      'spring',
      'overcast',
      '08:18',
      49,
      0,
      [hen(-1.1, 5.2, 20, walking), hen(0.2, 5.6, 10, grazing), hen(1.4, 5.3, 160, walking)],
    ],
  ],
  pond: [
    ['spring', 'fog', '06:43', 46, 4, [doe(-0.2, 5.6, 15, walking)]],
    ['spring', 'infrared', '23:19', 50, 3, [raccoon(-0.3, 4.4, 20, walking)]],
    ['summer', 'golden', '07:03', 65, 1, [buck(-0.9, 5.7, 20, { look: -35 }), buck(1.3, 6.5, 170, grazing)]],
    ['summer', 'infrared', '01:25', 69, 5, [hog(-0.2, 5.4, 165, walking)]],
    ['summer', 'sunny', '17:31', 83, 0, [doe(-0.8, 5.7, 15, { look: -25 }), fawn(0.8, 5.3, 10, walking)]],
    ['autumn', 'dusk', '18:20', 48, 6, [bear(0, 6, 15, walking)]],
    ['autumn', 'infrared', '06:09', 35, 7, [buck(0.3, 5.2, 235, { look: -50 })]],
    ['winter', 'overcast', '10:33', 28, 2, [coyote(0, 5, 170, walking)]],
  ],
}

export const photos: readonly Shot[] = Object.entries(rows).flatMap(([site, shots]) =>
  shots.map(
    ([season, mood, clock, temperatureF, moonPhase, cast, colorized], index): Shot => ({
      name: `${site}_${String(index + 1).padStart(2, '0')}`,
      site: site as Site,
      season,
      mood,
      clock,
      temperatureF,
      moonPhase,
      cast,
      colorized: colorized !== undefined,
    }),
  ),
)

const passing = { pace: 0.85, strides: 0.9 }

export const clips: readonly Clip[] = [
  {
    name: 'ridge_video_01',
    site: 'ridge',
    season: 'autumn',
    mood: 'golden',
    clock: '07:52',
    temperatureF: 42,
    moonPhase: 3,
    seconds: 5,
    cast: [buck(-1.9, 5, 5, passing)],
  },
  {
    name: 'feeder_video_01',
    site: 'feeder',
    season: 'summer',
    mood: 'sunny',
    clock: '18:47',
    temperatureF: 80,
    moonPhase: 4,
    seconds: 5,
    cast: [doe(-2.6, 5.9, 5, passing), fawn(-3.4, 5.5, 5, { pace: 0.85, strides: 1.35 })],
  },
  {
    name: 'trail_video_01',
    site: 'trail',
    season: 'winter',
    mood: 'infrared',
    clock: '04:02',
    temperatureF: 14,
    moonPhase: 4,
    seconds: 5,
    cast: [fox(1.9, 3.9, 178, { pace: 0.9, strides: 1.6 })],
  },
  {
    name: 'pond_video_01',
    site: 'pond',
    season: 'summer',
    mood: 'infrared',
    clock: '22:35',
    temperatureF: 71,
    moonPhase: 5,
    seconds: 6,
    cast: [hog(2.4, 5.6, 175, { pace: 0.8, strides: 0.9 }), hog(3.9, 6.2, 178, { pace: 0.8, strides: 0.9 })],
  },
]

/**
 * A 360° panorama, cut into six photos. The photos fit together from left to right, and the right edge of the last
 * photo fits the left edge of the first photo.
 */
export const panorama: Shot = {
  name: 'panorama',
  site: 'plot',
  season: 'autumn',
  mood: 'sunny',
  clock: '16:12',
  temperatureF: 57,
  moonPhase: 5,
  cast: [buck(1.5, 6.4, 15), doe(3.5, 7.4, 170, grazing)],
}
