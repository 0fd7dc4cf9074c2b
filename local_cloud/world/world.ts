import { accounts, password } from '../accounts'
import { readPictures } from '../pictures/manifest'
import { seeded } from '../pictures/random'
import { dayMs } from './clock'
import { deletedMedia } from './deleted_media'
import { type Device, devicesOf, makeDevices } from './device'
import { cabin, europe, neighbour, type Place, ranch } from './estates'
import type { FeederProgram } from './feeder'
import { firstPrograms } from './feeder_programs'
import { countMonth, type Media, newestFirst, takeMedia } from './media'
import { type Scene, toScenes } from './scenes'
import { newUser, type User } from './user'

export interface World {
  readonly scenes: readonly Scene[]
  /** By e-mail. */
  readonly users: Map<string, User>
  readonly devices: Device[]
  readonly feederPrograms: FeederProgram[]
  /** Newest first. */
  readonly media: Media[]
}

const album = toScenes(readPictures())

/** The same seed and time give the same world, down to each picture. */
export function createWorld(seed: string, now: number): World {
  const person = (id: number, email: string, name: string, lastName: string, more: Partial<User> = {}) =>
    newUser({ id, email, password, name, lastName, registeredAt: now - 900 * dayMs, ...more })
  const walt = person(17079, accounts.ranch.email, 'Walt', 'Brannigan', { mobilePhone: '+14795550142' })
  const hannah = person(17112, accounts.cabin.email, 'Hannah', 'Lindqvist')
  const jonas = person(41007, accounts.europe.email, 'Jonas', 'Albers', { region: 'EU', mobilePhone: '+4958215550177' })
  const dale = person(17240, 'dale@example.com', 'Dale', 'Mercer')
  const locked = person(17301, accounts.locked.email, 'Ray', 'Dunn', { lock: 'UserLockedByFailedLogin' })
  const blocked = person(17302, accounts.lockedByAdmin.email, 'Kim', 'Dunn', { lock: 'UserLockedByAdmin' })

  const estate = (owner: User, places: readonly Place[], firstId: number, timezone: string) =>
    makeDevices({ owner, places, firstId, timezone, random: seeded(`${seed} ${owner.id}`), now })
  const ranchDevices = estate(walt, ranch, 31600, 'US/Central')
  const neighbourDevices = estate(dale, neighbour, 31700, 'US/Central')
  const cabinDevices = estate(hannah, cabin, 31800, 'US/Central')
  const europeDevices = estate(jonas, europe, 52100, 'Europe/Berlin')
  neighbourDevices.forEach((device, index) => {
    device.shares.push({
      email: walt.email,
      isAccepted: index < 4,
      accessRights: index < 2 ? 'FullRights' : 'ViewOnly',
    })
  })
  groupByPlace(walt, ranch, ranchDevices)
  walt.groups.push(
    {
      id: walt.id * 100 + 50,
      name: 'Favorites',
      devices: [...ranchDevices, ...neighbourDevices].filter(isBusy).map(({ key }) => key),
    },
    { id: walt.id * 100 + 51, name: 'New Lease', devices: [] },
  )
  groupByPlace(hannah, cabin, cabinDevices)
  groupByPlace(jonas, europe, europeDevices)

  const devices = [...ranchDevices, ...neighbourDevices, ...cabinDevices, ...europeDevices]
  const orders = [
    [walt, 20_000],
    [hannah, 600],
    [jonas, 400],
  ] as const
  const takers = orders.map(([owner, count]) => ({
    devices: devicesOf(owner, devices),
    scenes: album,
    count,
    now,
    random: seeded(`${seed} ${owner.id} media`),
  }))
  takers.forEach(countMonth)
  let media: Media[] | undefined
  return {
    scenes: album,
    users: new Map([walt, hannah, jonas, dale, locked, blocked].map(user => [user.email, user])),
    devices,
    feederPrograms: firstPrograms(ranchDevices, now),
    // Made when first asked for: a journey that never opens the gallery needn't wait for it.
    get media() {
      media ??= [...takers.flatMap(takeMedia), ...takers.flatMap(deletedMedia)].sort(newestFirst)
      return media
    },
  }
}

const isBusy = ({ traits }: Device) => traits.has('busy')

function groupByPlace(user: User, places: readonly Place[], devices: readonly Device[]): void {
  const byName = new Map(devices.map(device => [device.name, device.key]))
  user.groups = places.flatMap(({ group, devices: rows }, index) => {
    if (!group) return []
    return [{ id: user.id * 100 + index, name: group, devices: rows.flatMap(([name]) => byName.get(name) ?? []) }]
  })
}
