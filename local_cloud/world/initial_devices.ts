/*
 * Holds fixed tables of example devices, grouped by place, for a ranch, its neighbor, a cabin and
 * a European site. Each row is a tuple of name, model code and site, followed by any number of
 * traits that other code reacts to. For example, 'hopper low' starts a feeder at 12 percent, and
 * 'busy' makes a camera twelve times as likely to be picked for a photo as 'quiet'. The type
 * checker rejects a misspelled trait.
 */
import type { Site } from '../pictures/manifest'

/** A special condition of a device. A device without any special conditions works well. */
export type Trait =
  | 'busy'
  | 'quiet'
  | 'solar'
  | 'low battery'
  | 'half battery'
  | 'full card'
  | 'nearly full card'
  | 'poor signal'
  | 'no signal'
  | 'sends late'
  | 'silent for weeks'
  | 'old firmware'
  | 'on demand off'
  | 'no plan'
  | 'plan lapsed'
  | 'plan ending'
  | 'plan used up'
  | 'bill unpaid'
  | 'small plan'
  | 'yearly plan'
  | 'few live minutes'
  | 'not activated'
  | 'being activated'
  | 'SIM failed'
  | 'suspended'
  | 'shared'
  | 'shared twice'
  | 'share unanswered'
  | 'hopper low'
  | 'hopper empty'
  | 'motor jammed'
  | 'not calibrated'
  | 'second brand'

/** A device: its name, model code, the site that it watches, and its special conditions. */
export type Row = readonly [name: string, model: string, site: Site | undefined, ...traits: Trait[]]

/**
 * Coordinates are given once for a place, and its rows carry none of their own. In the tables
 * below, the rows of models 527 and 420 have undefined as their site. It can't be left out there,
 * because traits start at the fourth element of a row.
 */
export interface Place {
  /**
   * The last place of the ranch and the neighbor's only place have no group, so code that reads it
   * must handle undefined.
   */
  readonly group?: string
  /**
   * In degrees, positive to the north. For a feeder, the latitude and longitude of the device
   * decide when its dawn and dusk slots run.
   */
  readonly latitude: number
  /**
   * In degrees, negative to the west of Greenwich. Only the European place has a positive value.
   */
  readonly longitude: number
  /**
   * The ranch has 56 rows, and the four devices accepted from the neighbor make sixty, so adding
   * or removing a ranch row changes that total. Order can matter too: firstPrograms gives its
   * extra programs to the first usable feeder in the list it receives, and latestMedia takes the
   * first three busy cameras.
   */
  readonly devices: readonly Row[]
}

/**
 * The devices of a ranch, whose owner is the main example user. This user sees sixty devices in total, including those
 * that the neighbor shares.
 */
export const ranch: readonly Place[] = [
  {
    group: 'Creek Bottom',
    latitude: 34.6412,
    longitude: -94.1873,
    devices: [
      ['Creek Crossing', '608', 'creek', 'busy', 'solar', 'shared'],
      ['Beaver Dam', '503', 'pond', 'solar'],
      ['Low Water Bridge', '300', 'trail', 'low battery'],
      ['Sycamore Bend', '508', 'creek', 'nearly full card'],
      ['Mud Slough', '524', 'pond', 'poor signal'],
      ['Cane Thicket', '408', 'trail', 'few live minutes'],
      ['Old Mill Spring', '408', 'pines', 'quiet', 'no signal'],
    ],
  },
  {
    group: 'North Ridge',
    latitude: 34.6689,
    longitude: -94.1921,
    devices: [
      ['Big Oak Stand', '608', 'ridge', 'busy', 'solar', 'shared twice'],
      ['Saddle Stand', '508', 'pines', 'half battery'],
      ['Cedar Knob', '540', 'trail', 'yearly plan'],
      ['Rock Wall', '309', 'ridge', 'solar', 'poor signal'],
      ['Two Mile Ridge', '308', 'gate', 'silent for weeks', 'low battery'],
      ['Lightning Pine', '603', 'pines', 'busy', 'sends late'],
      ['Turkey Roost', '404', 'ridge', 'old firmware'],
      ['Bear Den', '508', 'pines', 'plan used up'],
      ['Fire Tower Trail', '301', 'trail', 'quiet'],
    ],
  },
  {
    group: 'Food Plots',
    latitude: 34.6551,
    longitude: -94.1702,
    devices: [
      ['Clover Plot', '528', 'plot', 'busy'],
      ['Bean Field', '609', 'feeder', 'busy', 'solar'],
      ['Turnip Patch', '608', 'gate'],
      ['Hidden Acre', '503', 'pines', 'solar', 'share unanswered'],
      ['Sunflower Strip', '300', 'plot', 'plan lapsed'],
      ['Wheat Corner', '524', 'ridge', 'full card'],
      ['Brassica Bowl', '409', 'plot', 'on demand off'],
    ],
  },
  {
    group: 'River Tract',
    latitude: 34.6297,
    longitude: -94.1534,
    devices: [
      ['Duck Pond', '503', 'pond', 'solar'],
      ['Willow Tank', '308', 'creek', 'quiet'],
      ['Catfish Hole', '603', 'creek', 'old firmware'],
      ['Otter Slide', '404', 'creek', 'bill unpaid'],
      ['Cutbank Trail', '540', 'trail'],
      ['Levee Road', '603', 'gate', 'busy'],
      ['Ferry Landing', '301', 'gate', 'plan ending'],
    ],
  },
  {
    group: 'Back Forty',
    latitude: 34.6478,
    longitude: -94.2115,
    devices: [
      ['Scrape Line', '608', 'trail', 'busy', 'shared'],
      ['Rub Row', '508', 'ridge', 'low battery', 'full card'],
      ['Logging Road', '524', 'pines', 'small plan'],
      ['Swamp Trail', '300', 'creek', 'no signal', 'low battery'],
      ['Ladder Stand', '503', 'plot', 'solar'],
      ['Powerline Cut', '408', 'gate', 'half battery'],
      ['Honey Hole', '608', 'pines', 'busy', 'nearly full card'],
    ],
  },
  {
    group: 'Gates & Buildings',
    latitude: 34.6503,
    longitude: -94.1811,
    devices: [
      ['Front Gate', '603', 'gate', 'busy', 'shared'],
      ['South Gate', '404', 'plot', 'second brand'],
      ['County Road Gate', '308', 'trail', 'poor signal'],
      ['Equipment Barn', '540', 'feeder', 'quiet'],
      ['Skinning Shed', '301', 'pines', 'no plan'],
    ],
  },
  {
    group: 'Feeders',
    latitude: 34.6584,
    longitude: -94.1768,
    devices: [
      ['Oak Flat Feeder', '527', undefined],
      ['Oak Flat Feeder Cam', '508', 'feeder', 'busy', 'solar'],
      ['Mesquite Feeder', '527', undefined, 'hopper low'],
      ['Mesquite Feeder Cam', '608', 'plot', 'busy'],
      ['Pond Dam Feeder', '527', undefined, 'hopper empty', 'low battery'],
      ['Barn Lot Feeder', '527', undefined, 'motor jammed'],
      ['Barn Lot Feeder Cam', '503', 'feeder', 'nearly full card'],
      ['Spare Feeder', '527', undefined, 'not calibrated', 'no signal'],
    ],
  },
  {
    latitude: 34.6532,
    longitude: -94.1848,
    devices: [
      ['Windmill Weather', '420', undefined, 'solar'],
      ['Truck Box Spare', '300', 'gate', 'not activated'],
      ['New Camera', '608', 'ridge', 'SIM failed', 'no plan'],
      ['Orchard', '408', 'feeder', 'plan lapsed', 'silent for weeks'],
      ['Cemetery Hill', '508', 'ridge', 'quiet', 'half battery'],
      ['Deer Camp Porch', '524', 'gate', 'old firmware', 'low battery'],
    ],
  },
]

/**
 * The neighbor's devices. All are shared with the owner of the ranch, who has accepted the first four but not yet the
 * last one.
 */
export const neighbor: readonly Place[] = [
  {
    latitude: 34.6391,
    longitude: -94.2226,
    devices: [
      ['Mercer Fence Line', '508', 'trail', 'busy'],
      ['Mercer Pond', '503', 'pond', 'solar'],
      ['Mercer Hay Meadow', '509', 'plot', 'half battery'],
      ['Mercer Back Gate', '300', 'gate', 'low battery'],
      ['Mercer Saltlick', '540', 'creek'],
    ],
  },
]

/**
 * If media are created for these three cameras alone, their weights are 12, 3 and 3, so the busy
 * one gets 12 of 18 draws, or two thirds. Photos of the camera that sends late get the current
 * time as their upload time if they are between 60 and 120 days old.
 */
export const cabin: readonly Place[] = [
  {
    group: 'Cabin',
    latitude: 46.0917,
    longitude: -89.6428,
    devices: [
      ['Cabin Trail', '608', 'trail', 'busy', 'solar'],
      ['Pine Hollow', '503', 'pines', 'low battery', 'sends late'],
      ['Beaver Pond', '300', 'pond', 'poor signal', 'small plan'],
    ],
  },
]

/**
 * This is the only table with a 'suspended' device. It has no row of model 527, so firstPrograms
 * returns an empty list for these devices alone.
 */
export const europe: readonly Place[] = [
  {
    group: 'Revier Nord',
    latitude: 52.9871,
    longitude: 10.2143,
    devices: [
      ['Kirrung Eichenweg', '508', 'feeder', 'busy'],
      ['Suhle am Bach', '408', 'creek', 'half battery'],
      ['Hochsitz Südhang', '603', 'ridge', 'solar'],
      ['Alte Kanzel', '301', 'pines', 'suspended', 'plan lapsed'],
    ],
  },
]
