/*
 * Builds a complete cloud in memory from a seed and a time: users first, then their devices,
 * shares and groups, and finally the media. Random values come from generators seeded per owner,
 * so the draws for one owner don't shift those of another. Media are generated only when first
 * read, while the monthly counting runs at once.
 */
import { accounts, password } from '../accounts'
import { readPictures } from '../pictures/manifest'
import { seeded } from '../pictures/random'
import { dayMs } from './clock'
import { deletedMedia } from './deleted_media'
import { type Device, devicesOf, makeDevices } from './device'
import type { FeederProgram } from './feeder'
import { firstPrograms } from './feeder_programs'
import { cabin, europe, neighbor, type Place, ranch } from './initial_devices'
import { countMonth, createMedia, type Media, newestFirst } from './media'
import { type Scene, toScenes } from './scenes'
import { newUser, type User } from './user'

export interface World {
  readonly scenes: readonly Scene[]
  /** All users, by email address. */
  readonly users: Map<string, User>
  readonly devices: Device[]
  readonly feederPrograms: FeederProgram[]
  /** The photos and videos of all devices, newest first. */
  readonly media: Media[]
}

/**
 * Read once when the module loads and shared by all worlds, so a change to a scene would show up
 * in each of them.
 */
const scenes = toScenes(readPictures())

/** Creates the users, devices and media of a local cloud. The same seed and time always result in the same data. */
export function createWorld(seed: string, now: number): World {
  // `more` is spread last and can replace the defaults set here, such as the registration 900 days
  // ago.
  const createUser = (id: number, email: string, name: string, lastName: string, more: Partial<User> = {}) =>
    newUser({ id, email, password, name, lastName, registeredAt: now - 900 * dayMs, ...more })
  const walt = createUser(17079, accounts.ranch.email, 'Walt', 'Brannigan', { mobilePhone: '+14795550142' })
  const hannah = createUser(17112, accounts.cabin.email, 'Hannah', 'Lindqvist')
  const jonas = createUser(41007, accounts.europe.email, 'Jonas', 'Albers', {
    region: 'EU',
    mobilePhone: '+4958215550177',
  })
  const dale = createUser(17240, 'dale@example.com', 'Dale', 'Mercer')
  const locked = createUser(17301, accounts.locked.email, 'Ray', 'Dunn', { lock: 'UserLockedByFailedLogin' })
  const blocked = createUser(17302, accounts.lockedByAdmin.email, 'Kim', 'Dunn', { lock: 'UserLockedByAdmin' })

  const createDevices = (owner: User, places: readonly Place[], firstId: number, timezone: string) =>
    makeDevices({ owner, places, firstId, timezone, random: seeded(`${seed} ${owner.id}`), now })
  const ranchDevices = createDevices(walt, ranch, 31600, 'US/Central')
  const neighborDevices = createDevices(dale, neighbor, 31700, 'US/Central')
  const cabinDevices = createDevices(hannah, cabin, 31800, 'US/Central')
  const europeDevices = createDevices(jonas, europe, 52100, 'Europe/Berlin')
  // Devices 0 and 1 are shared with full rights and devices 2 and 3 for viewing only. From device
  // 4 on, shares are for viewing only and not yet accepted.
  neighborDevices.forEach((device, index) => {
    device.shares.push({
      email: walt.email,
      isAccepted: index < 4,
      accessRights: index < 2 ? 'FullRights' : 'ViewOnly',
    })
  })
  // Has to come before the push below, because it replaces the whole list of groups.
  groupByPlace(walt, ranch, ranchDevices)
  walt.groups.push(
    {
      id: walt.id * 100 + 50,
      name: 'Favorites',
      devices: [...ranchDevices, ...neighborDevices].filter(isBusy).map(({ key }) => key),
    },
    { id: walt.id * 100 + 51, name: 'New Lease', devices: [] },
  )
  groupByPlace(hannah, cabin, cabinDevices)
  groupByPlace(jonas, europe, europeDevices)

  const devices = [...ranchDevices, ...neighborDevices, ...cabinDevices, ...europeDevices]
  const mediaCounts = [
    [walt, 20_000],
    [hannah, 600],
    [jonas, 400],
  ] as const
  // The suffix gives the media a generator separate from that of the devices. One options object
  // per owner goes to `countMonth`, `createMedia` and `deletedMedia`, so the order of these calls
  // matters wherever they draw from its generator.
  const mediaOptions = mediaCounts.map(([owner, count]) => ({
    devices: devicesOf(owner, devices),
    scenes,
    count,
    now,
    random: seeded(`${seed} ${owner.id} media`),
  }))
  // Called for its side effects, and outside the getter, so that they happen even if `media` is
  // never read.
  mediaOptions.forEach(countMonth)
  let media: Media[] | undefined
  return {
    scenes,
    users: new Map([walt, hannah, jonas, dale, locked, blocked].map(user => [user.email, user])),
    devices,
    feederPrograms: firstPrograms(ranchDevices, now),
    // Created on first use, because it takes long and many tests don't need it.
    get media() {
      // Sorting merges the lists of all owners into one order. The array is kept, so later reads
      // return the same one, including changes made to it. Destructuring or spreading the world
      // also triggers this work.
      media ??= [...mediaOptions.flatMap(createMedia), ...mediaOptions.flatMap(deletedMedia)].sort(newestFirst)
      return media
    },
  }
}

const isBusy = ({ traits }: Device) => traits.has('busy')

/**
 * Replaces the user's groups with one for each place that names a group, keeping the order of the
 * rows.
 */
function groupByPlace(user: User, places: readonly Place[], devices: readonly Device[]): void {
  // Names have to be unique among these devices: with a duplicate, the last key wins.
  const byName = new Map(devices.map(device => [device.name, device.key]))
  // The index also counts places without a group, so ids can have gaps: for user 17079, the place
  // at index 2 gets 1707902 even if the one before it is skipped. A row whose name matches no
  // device is dropped.
  user.groups = places.flatMap(({ group, devices: rows }, index) => {
    if (!group) return []
    return [{ id: user.id * 100 + index, name: group, devices: rows.flatMap(([name]) => byName.get(name) ?? []) }]
  })
}
