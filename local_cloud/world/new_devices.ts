import { seeded } from '../pictures/random'
import { type Device, makeDevices } from './device'
import type { Trait } from './estates'
import type { User } from './user'

/** A device in its box, which anybody can add. */
export interface NewDevice {
  readonly imei: string
  readonly code: string
  readonly about: string
  readonly isDualSim?: true
  /** What the cloud says to whom it isn't for, and when. */
  readonly refusal?: { readonly at: 'type' | 'activate' | 'start'; readonly code: string }
  /** How its activation ends instead. */
  readonly fails?: 'SIM' | 'contact'
}

const numbered = (last: number) => `8600000000${String(last).padStart(5, '0')}`

export const newDevices: readonly NewDevice[] = [
  { imei: numbered(101), code: '301', about: 'camera with a memory card' },
  { imei: numbered(102), code: '608', about: 'camera with internal storage and live view' },
  { imei: numbered(103), code: '308', about: 'camera with two SIM cards', isDualSim: true },
  { imei: numbered(104), code: '527', about: 'feeder' },
  { imei: numbered(105), code: '420', about: 'weather station' },
  { imei: numbered(106), code: '608', about: 'another camera, to replace an old one' },
  { imei: numbered(201), code: '300', about: 'SIM fails', fails: 'SIM' },
  { imei: numbered(202), code: '300', about: 'never calls', fails: 'contact' },
  { imei: numbered(203), code: '308', about: 'two SIM cards, and neither works', isDualSim: true, fails: 'SIM' },
  ...(
    [
      ['type', 'DeviceBelongsToUSRegion'],
      ['type', 'DeviceBelongsToEURegion'],
      ['type', 'UnableToVerifyDevice'],
      ['activate', 'DeviceAlreadyExists'],
      ['activate', 'DeviceNotAvailable'],
      ['activate', 'DeviceNotFoundOnCarrier'],
      ['activate', 'SimStateChangeInProgress'],
      ['activate', 'DeviceExistsInBrackenly'],
      ['start', 'SomethingElse'],
    ] as const
  ).map(([at, code], index) => ({
    imei: numbered(301 + index),
    code: '300',
    about: `refused: ${code}`,
    refusal: { at, code },
  })),
]

/** Where a device stands that is being set up. It goes before what its traits say. */
export interface Setup {
  sim: 'Activation' | 'Activated' | 'ActivationFailed'
  lifecycle: 'Idle' | 'Onboarding' | 'TimeoutOnboarding' | 'Active'
  carrier: string
  readonly isDualSim: boolean
}

const traitsOf = (code: string): readonly Trait[] => (code === '527' ? ['no plan', 'not calibrated'] : ['no plan'])

/** Out of its box, with nobody's settings on it. */
export function unpack({ imei, code, isDualSim }: NewDevice, name: string, owner: User, id: number): Device {
  const place = { latitude: 0, longitude: 0, devices: [[name, code, 'trail', ...traitsOf(code)] as const] }
  const [device] = makeDevices({
    owner,
    places: [place],
    firstId: id,
    timezone: 'US/Central',
    random: seeded(imei),
    now: Date.now(),
  })
  if (!device) throw new RangeError(`No device came out of the box ${imei}`)
  const setup: Setup = { sim: 'Activation', lifecycle: 'Idle', carrier: 'Att', isDualSim: isDualSim === true }
  return { ...device, imei, key: `${code}_${imei}`, sdCardFreeSpace: 100, onboardedAt: Date.now(), setup }
}
