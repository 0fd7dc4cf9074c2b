import { seeded } from '../pictures/random'
import { type Device, makeDevices } from './device'
import type { Trait } from './initial_devices'
import type { User } from './user'

/** A device that isn't registered yet, so that any user can add it. */
export interface NewDevice {
  readonly imei: string
  readonly code: string
  readonly about: string
  readonly isDualSim?: true
  /** The error code with which the server refuses the device, and the request that fails. */
  readonly refusal?: { readonly at: 'type' | 'activate' | 'start'; readonly code: string }
  /** Makes the setup fail: the SIM card can't be activated, or the device never contacts the server. */
  readonly fails?: 'SIM' | 'contact'
}

const imeiOf = (last: number) => `8600000000${String(last).padStart(5, '0')}`

export const newDevices: readonly NewDevice[] = [
  { imei: imeiOf(101), code: '301', about: 'camera with a memory card' },
  { imei: imeiOf(102), code: '608', about: 'camera with internal storage and live view' },
  { imei: imeiOf(103), code: '308', about: 'camera with two SIM cards', isDualSim: true },
  { imei: imeiOf(104), code: '527', about: 'feeder' },
  { imei: imeiOf(105), code: '420', about: 'weather station' },
  { imei: imeiOf(106), code: '608', about: 'another camera, to replace an old one' },
  { imei: imeiOf(201), code: '300', about: 'SIM fails', fails: 'SIM' },
  { imei: imeiOf(202), code: '300', about: 'never contacts the server', fails: 'contact' },
  { imei: imeiOf(203), code: '308', about: 'two SIM cards, and neither works', isDualSim: true, fails: 'SIM' },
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
    imei: imeiOf(301 + index),
    code: '300',
    about: `refused: ${code}`,
    refusal: { at, code },
  })),
]

/**
 * The progress of a device's setup. If a device has this, it determines the simulated states of the device and of its
 * SIM card.
 */
export interface Setup {
  sim: 'Activation' | 'Activated' | 'ActivationFailed'
  lifecycle: 'Idle' | 'Onboarding' | 'TimeoutOnboarding' | 'Active'
  carrier: string
  readonly isDualSim: boolean
}

const traitsOf = (code: string): readonly Trait[] => (code === '527' ? ['no plan', 'not calibrated'] : ['no plan'])

export function registerNewDevice({ imei, code, isDualSim }: NewDevice, name: string, owner: User, id: number): Device {
  const place = { latitude: 0, longitude: 0, devices: [[name, code, 'trail', ...traitsOf(code)] as const] }
  const [device] = makeDevices({
    owner,
    places: [place],
    firstId: id,
    timezone: 'US/Central',
    random: seeded(imei),
    now: Date.now(),
  })
  if (!device) throw new RangeError(`No device was created for ${imei}`)
  const setup: Setup = { sim: 'Activation', lifecycle: 'Idle', carrier: 'Att', isDualSim: isDualSim === true }
  return { ...device, imei, key: `${code}_${imei}`, sdCardFreeSpace: 100, onboardedAt: Date.now(), setup }
}
