import { BehaviorSubject } from 'rxjs'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { CloudProvider } from '../src/cloud/cloud_provider'
import type { Operation } from '../src/cloud/operation'
import * as account from '../src/cloud/operations/account'
import { estimateBuckScore } from '../src/cloud/operations/buck_scoring'
import * as deer from '../src/cloud/operations/deer_profiles'
import * as settings from '../src/cloud/operations/device_settings'
import * as devices from '../src/cloud/operations/devices'
import * as programs from '../src/cloud/operations/feeder_programs'
import * as feeding from '../src/cloud/operations/feeding'
import { setEstrousDate } from '../src/cloud/operations/forecast'
import * as gallery from '../src/cloud/operations/gallery'
import * as objects from '../src/cloud/operations/map_objects'
import * as notifications from '../src/cloud/operations/notifications'
import { activateDevice, setReplacementTransferFlags, startOnboarding } from '../src/cloud/operations/onboarding'
import { checkPaymentStatus } from '../src/cloud/operations/payment_cards'
import * as plans from '../src/cloud/operations/plan_changes'
import { getCameraPlanById, getCamerasPlan } from '../src/cloud/operations/plans'
import { applyPromoCodes } from '../src/cloud/operations/promo_codes'
import { getProfile, getUserSettings, login } from '../src/cloud/operations/session'
import * as sharing from '../src/cloud/operations/sharing'
import { sendUserFeedback } from '../src/cloud/operations/user_feedback'
import { CamerasDbProvider } from '../src/domain/devices/cameras_db_provider'
import { CamerasGroupUseCase } from '../src/domain/devices/cameras_group_use_case'
import { GroupsDbProvider } from '../src/domain/devices/groups_db_provider'
import { LocalCamerasUseCase } from '../src/domain/devices/local_cameras_use_case'
import { FeederProgramUseCase } from '../src/domain/feeders/feeder_program_use_case'
import { CloudGalleryUseCase } from '../src/domain/gallery/cloud_gallery_use_case'
import { CardsUseCase } from '../src/domain/plans/cards_use_case'
import { Debts } from '../src/domain/plans/debts'
import { DeerProfileUseCase, ProfileDraft } from '../src/features/deer_profiles/deer_profile_use_case'
import { MapObjectsUseCase } from '../src/features/map/objects/data/map_objects_use_case'
import { AppFailure } from '../src/kernel/failure'
import { hasLiveViewFeature } from '../src/models/camera/camera_plan_model'
import type { DeviceValues } from '../src/models/camera/device_settings'
import { modificationOf } from '../src/models/deer/deer_profile'
import { initialFilter } from '../src/models/gallery/filter_model'
import { toFilterRequest } from '../src/models/gallery/filter_request_model'
import { allObjects } from '../src/models/map_objects/map_object_categories'
import { MemoryPreferences } from '../src/platform/preferences'
import { Choices } from '../src/storage/choices'
import { ClearCacheUseCase } from '../src/storage/clear_cache_use_case'
import { accounts, password } from './accounts'
import { Cloud } from './cloud'
import type { Reply } from './family'
import { seeded } from './pictures/random'
import { findRoutes } from './routes'
import { answer } from './server'
import { takeMedia } from './world/media'

// Each change that finds out by itself how it has ended meets the local cloud while something goes wrong with its first
// answer. The cloud has to end up as it does on a good day, and the app has to know it.

const { main: routes } = await findRoutes()

/** What becomes of the first answer, after the work was done. */
const harms = ['unreadable', 'lost', 'silent', 'twice', 'outage'] as const
type Harm = (typeof harms)[number]

/** A phone that has just started, and what its user can see. */
type Phone = Awaited<ReturnType<typeof startPhone>>
type Change = (phone: Phone) => Operation<unknown> | Promise<unknown>
type Question = (phone: Phone) => Operation<unknown>

const slot = {
  id: undefined,
  hours: 6,
  minutes: 30,
  sunPosition: undefined,
  duration: 5,
  speed: 'mid',
  days: ['monday'],
  isEnabled: true,
} as const
const marker = {
  markerId: '',
  name: 'Blind',
  color: 'ffff1be9',
  fillColor: 'ffffffff',
  fillOpacity: 1,
  category: 'Stands_GroundBlind',
  latitude: 34.6,
  longitude: -94.1,
  weatherInfo: undefined,
  rainStationInfo: undefined,
  advancedInfo: undefined,
}
const line = {
  markerId: '',
  name: 'Fence',
  color: 'ff9c27b0',
  fillColor: 'ff9c27b0',
  fillOpacity: 0.5,
  size: 1,
  category: 'MapTools_Line_Fence',
  shape: [
    [
      { lat: 34.6, lon: -94.1 },
      { lat: 34.7, lon: -94.1 },
    ],
  ],
  mapToolCategory: 'other',
  soilsList: undefined,
  advancedInfo: undefined,
} as const

const groups = () => sharing.getGroups()
const shares = () => sharing.getSharingStates()
const cameras = () => devices.getCameras()
const allPrograms = () => programs.getFeederPrograms()
const map = () => objects.filterMapObjects(allObjects)
const planOf = ({ camera }: Phone) => getCamerasPlan([camera.key], true)
const settingsOf = ({ camera }: Phone) => settings.getDeviceSettings(camera.key)
const photos = () => gallery.getImages(toFilterRequest(initialFilter, { takeCount: 100 }))
const trash = () => gallery.getImagesList({ ...toFilterRequest(initialFilter, { takeCount: 100 }), isTrashed: true })

const [creek, favorites] = [1707951, 1707950]
const [program, slotId] = [61, '61a']
const weekend = { id: program, name: 'Weekend extra', timeSlots: [{ ...slot, id: slotId }], feeders: [] }
const burst = {
  settings: { photoBurst: 3 },
  isThere: (told: DeviceValues | undefined) => told?.values.get('photoBurst') === 3,
}
const boxed = {
  originalDeviceIdentifier: '860000000000101',
  physicalDeviceIdentifier: '301_860000000000101',
  deviceName: 'Spare',
  model: '301',
  ownerUserEmail: accounts.ranch.email,
  location: { latitude: 34.6, longitude: -94.1, state: null, city: null },
}
const deers = () => deer.getDeerProfiles()
const deerNotes = modificationOf(undefined, { wall: Temporal.PlainDateTime.from('2026-11-01T07:00'), isUtc: true })
const newcomer = { name: 'Ann', lastName: 'Lee', email: 'ann@x.com', password, regionCode: 'US' } as const

type Device = Phone['camera']
const pairOf = (device: Device, old: Device) => ({ newDevice: device.key, oldDevice: old.key })
function takeOver(device: Device, oldKey: string): void {
  const flags = { isSettingsTransferred: null, isLocationTransferred: null }
  device.replacement = { id: 7, oldKey, status: 'OnboardingCompleted', ...flags }
}

/** Each change, and the question that tells of it. */
const changes: Readonly<Record<string, readonly [Change, Question]>> = {
  'a new group': [({ groups }) => groups.addToGroupNamed('Creek', 'x'), groups],
  'a group’s name': [() => sharing.renameGroup(creek, 'Creek'), groups],
  'a deleted group': [({ groups }) => groups.deleteGroup(creek), groups],
  'devices for a group': [({ camera }) => sharing.addDevicesToGroup(creek, [camera.key]), groups],
  'devices that leave a group': [({ camera }) => sharing.removeDevicesFromGroup(favorites, [camera.key]), groups],
  'the order in a group': [({ camera }) => sharing.setGroupDevicesOrder(favorites, [camera.key]), groups],
  'the groups’ order': [() => sharing.setGroupsOrder([creek, favorites]), groups],
  'the devices’ order': [({ camera }) => sharing.setCamerasOrder(17079, [camera.id]), cameras],
  'a shared device': [
    ({ camera }) => sharing.setAccessRights(['a@x.com'], new Map([[camera.key, 'viewOnly']])),
    shares,
  ],
  'an end of sharing': [({ camera }) => sharing.unshareMultiple([camera.key], [accounts.cabin.email]), shares],
  'an accepted offer': [({ offered }) => sharing.acceptShare(offered.key), cameras],
  'a declined offer': [({ offered }) => sharing.refuseShare(offered.key), sharing.getShareInvites],
  'a device given up': [({ foreign }) => sharing.refuseMultipleShares([accounts.ranch.email], [foreign.key]), cameras],

  'a new device': [() => activateDevice('trail-camera', boxed), cameras],
  'a device that is switched on': [
    ({ camera }) => {
      camera.setup = { sim: 'Activated', lifecycle: 'Idle', carrier: 'Att', isDualSim: false }
      return startOnboarding('trail-camera', { ...boxed, physicalDeviceIdentifier: camera.key })
    },
    cameras,
  ],
  'a choice for a new device': [
    ({ camera, feeder }) => {
      takeOver(camera, feeder.key)
      return setReplacementTransferFlags(pairOf(camera, feeder), {
        isSettingsTransferred: true,
        isLocationTransferred: true,
      })
    },
    cameras,
  ],
  'a plan that moves': [
    ({ camera, ending }) => {
      takeOver(camera, ending.key)
      return plans.transferCameraPlan(camera.key, ending.key)
    },
    cameras,
  ],
  'an erased card': [({ camera }) => devices.formatSd(camera.key), settingsOf],
  'a new firmware': [({ camera }) => devices.firmwareUpdate(camera.key), cameras],
  'a device’s new name': [
    ({ camera }) =>
      devices.syncDevice([
        {
          physicalDeviceIdentifier: camera.key,
          actionType: 'renamed',
          actionHappenedMs: 1,
          syncContent: { name: 'X' },
        },
      ]),
    cameras,
  ],
  'a device’s rut': [({ camera }) => setEstrousDate(camera.key, { month: 11, day: 9 }), cameras],
  'a device’s settings': [({ camera }) => settings.setDeviceSettings(camera.key, burst, Date.now()), settingsOf],
  'several devices’ settings': [
    ({ camera }) => settings.setSettingsOfDevices(new Map([[camera.key, burst]]), Date.now()),
    settingsOf,
  ],
  'a photo on demand': [
    ({ camera }) => devices.requestOnDemand(camera.key, 'photo', false),
    ({ camera }) => devices.getCameraStates([camera.key]),
  ],
  'a hopper’s size': [
    ({ feeder }) => settings.setHopperSize(feeder.id, 300),
    ({ feeder }) => settings.getHopperSize(feeder.id),
  ],

  'a new marker': [({ objects }) => objects.markers.create(marker), map],
  'a changed marker': [({ objects, marked }) => objects.markers.update({ ...marked, name: 'Moved' }), map],
  'a deleted marker': [({ objects, marked }) => objects.markers.delete(marked.markerId), map],
  'a new line': [({ objects }) => objects.tools.create(line), map],
  'a changed line': [({ objects, drawn }) => objects.tools.update({ ...drawn, name: 'Moved' }), map],
  'a shared marker': [({ marked }) => objects.shareMapObject(marked.markerId), map],
  'a marker’s photo': [() => objects.uploadMarkerImage(new File(['jpeg'], 'buck.jpg', { type: 'image/jpeg' })), map],

  'a new program': [({ feeders }) => feeders.createProgram('Evening', [slot], []), allPrograms],
  'a program’s name': [() => programs.renameFeederProgram(program, 'Evening'), allPrograms],
  'a deleted program': [({ feeders }) => feeders.deleteProgram(program), allPrograms],
  'a feeder’s program': [({ feeder }) => programs.assignFeederProgram(feeder.id, program), allPrograms],
  'a program that leaves a feeder': [
    ({ feeder }) => programs.deleteDeviceFeederProgram(feeder.id, program),
    allPrograms,
  ],
  'a program at rest': [({ feeder }) => programs.activateFeederProgram(feeder.id, program, false), allPrograms],
  'a new feeding time': [({ feeders }) => feeders.addTimeSlot(weekend, slot), allPrograms],
  'a changed feeding time': [() => programs.updateTimeSlot(program, slotId, slot), allPrograms],
  'a feeding time at rest': [() => programs.enableTimeSlot(program, slotId, false), allPrograms],
  'a deleted feeding time': [() => programs.deleteTimeSlot(program, slotId), allPrograms],
  'a measured hopper': [
    async ({ cloud, feeder }) =>
      cloud.send(feeding.fillHopper(feeder.id, await cloud.send(feeding.getFeederCalibration(feeder.id)))),
    ({ feeder }) => feeding.getFeederCalibration(feeder.id),
  ],
  'a measuring that is called off': [
    ({ feeder }) => feeding.cancelCalibration(feeder.id),
    ({ feeder }) => feeding.getFeederCalibration(feeder.id),
  ],

  'a new deer': [({ herd }) => herd.save(new ProfileDraft(), { ...deerNotes, name: 'Tines' }, 'keep'), deers],
  'a changed deer': [() => deer.updateDeerProfile(1, { ...deerNotes, name: 'Tines' }), deers],
  'a deleted deer': [() => deer.deleteDeerProfile(1), deers],
  'a deer’s face': [
    ({ photo }) => deer.uploadDeerAvatar(1, { ...photo, picture: new Blob(['jpeg']) }),
    () => deer.getDeerProfile(1),
  ],
  'a deer without its face': [() => deer.deleteDeerAvatar(1), deers],

  'a favorite': [({ photo }) => gallery.updateFavorites([{ ...photo, isFavorite: true }]), photos],
  'a photo’s tags': [({ photo }) => gallery.updateImage({ ...photo, tags: [{ name: 'Tines' }] }), photos],
  'a tag for several photos': [({ photo }) => gallery.setTags([photo], ['Tines']), photos],
  'deleted photos': [({ photo, files }) => files.deleteItems([photo]), photos],
  'all photos deleted': [() => gallery.deleteUserImages(toFilterRequest(initialFilter, {})), photos],
  'photos that are gone for good': [({ trashed }) => gallery.trashImages([trashed]), trash],
  'photos brought back': [({ trashed }) => gallery.restoreImages([trashed]), trash],
  'an empty trash': [() => gallery.trashAll(), trash],
  'all photos brought back': [() => gallery.restoreAll(), trash],
  'a photo in full quality': [({ photo }) => gallery.requestHq(photo, false), photos],
  'a photo that isn’t wanted in full quality': [({ photo }) => gallery.cancelHq(photo), photos],
  'a measured buck': [({ photo }) => estimateBuckScore({ ...photo, ownerUserId: 17079 }), photos],

  'a plan that ends': [({ camera }) => plans.unsubscribeCameraPlan(camera.key), planOf],
  'a plan that goes on': [({ ending }) => plans.cancelUnsubscribing(ending.key), planOf],
  'a plan that stays': [({ camera }) => plans.cancelDowngrading(camera.key), planOf],
  'a pause': [({ camera }) => plans.updateReactivationPeriod(camera.key, 2), planOf],
  'a plan without live view': [({ camera }) => plans.removeFeatureSubscription(camera.key, 1), planOf],
  'a plan after its pause': [
    ({ camera }) =>
      plans.updateReactivationPlan({
        basicSubscriptionId: 4,
        physicalDeviceIdentifier: camera.key,
        paymentCardId: 'card',
      }),
    planOf,
  ],
  'live view that stays': [
    ({ camera: { key } }) =>
      plans.addFeatureSubscription(key, 1, ask => ask(getCameraPlanById(key, true)).then(hasLiveViewFeature)),
    planOf,
  ],
  'a redeemed code': [({ camera }) => applyPromoCodes(camera.key, ['SEASON20'], 'repeat'), planOf],
  'a paid bill': [
    async ({ debts }) => {
      const result = await debts.pay()
      if (result !== 'paid') throw new Error(result)
    },
    checkPaymentStatus,
  ],
  'another card': [({ camera }) => plans.changePaymentCardForCameraPlan(camera.key, 'card'), planOf],

  'a phone for notifications': [() => notifications.addPushEndpoint('channel'), getProfile],
  'a phone without them': [() => notifications.removePushEndpoint('channel'), getProfile],
  'no notifications': [() => notifications.setUserNotificationSettings(false), getUserSettings],
  'a silent device': [
    ({ camera }) => notifications.setDevicesNotificationSettings([{ deviceId: camera.id, isEnabled: false }]),
    cameras,
  ],
  'seen photos': [({ camera }) => notifications.resetPhotosPushCounter([camera.key]), cameras],

  'an answer to the makers': [
    ({ camera }) => {
      camera.reports.add('FeedbackRequired')
      return sendUserFeedback('postpone')
    },
    cameras,
  ],
  'a new account': [() => account.signUp(newcomer), () => login(newcomer.email, newcomer.password)],
  'another name': [() => account.updateProfile({ name: 'Wally', lastName: 'B', mobilePhone: null }), getProfile],
  'a new password': [
    () => account.changePassword(accounts.ranch.email, { currentPassword: password, newPassword: 'Blacktail#2' }, true),
    () => login(accounts.ranch.email, 'Blacktail#2'),
  ],
}

beforeEach(() => void vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] }))
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

const questions = /\/(login|filter|device-management\/devices(\/settings)?|images|images-list)$/

/** Answers as the local cloud does, until something goes wrong on the way back. */
function serve(local: Cloud): { harm: Harm | undefined } {
  const line: { harm: Harm | undefined } = { harm: undefined }
  vi.stubGlobal('fetch', async (url: URL, init: RequestInit) => {
    const { method = 'GET', body: sent } = init
    const form = sent instanceof FormData ? new Response(sent) : undefined
    const headers = Object.fromEntries([...(init.headers as Headers), ...(form?.headers ?? [])])
    const body = form ? Buffer.from(await form.arrayBuffer()) : sent && JSON.parse(String(sent))
    const call = { cloud: local, method, path: url.pathname, query: url.searchParams, headers, body }
    const { harm } = line
    const isQuestion = method === 'GET' || (method === 'POST' && questions.test(url.pathname))
    let reply = await answer(routes, call)
    if (harm === undefined || isQuestion) return toResponse(reply)
    line.harm = undefined
    if (harm === 'lost') throw new TypeError('Failed to fetch')
    if (harm === 'silent') await new Promise((_, reject) => init.signal?.addEventListener('abort', reject))
    if (harm === 'twice') reply = await answer(routes, call)
    if (harm === 'outage') return toResponse({ status: 500, body: { errors: [{ code: 'InternalError' }] } })
    return harm === 'unreadable' ? new Response(`{${JSON.stringify(reply.body)?.slice(0, 9)}`) : toResponse(reply)
  })
  return line
}

async function pass(seconds: number): Promise<void> {
  for (let second = 0; second < seconds; second++) await vi.advanceTimersByTimeAsync(1000)
}

const toResponse = ({ status, body }: Reply): Response =>
  new Response(body === undefined ? null : JSON.stringify(body), { status })

async function startPhone(local: Cloud) {
  const cloud = new CloudProvider([], [])
  cloud.main.accessToken = (await cloud.send(login(accounts.ranch.email, password))).accessToken
  const deviceCalled = (wanted: string) => {
    const device = local.world.devices.find(({ name }) => name === wanted)
    if (!device) throw new Error(`no ${wanted}`)
    return device
  }
  const boxes = {
    get: async () => undefined,
    getAll: async () => [],
    ...Object.fromEntries(
      ['put', 'delete', 'deleteKeys', 'change', 'replaceAll'].map(each => [each, async () => true]),
    ),
  } as never
  const preferences = new MemoryPreferences()
  const choices = new Choices(preferences, new ClearCacheUseCase(preferences))
  const objects = new MapObjectsUseCase(cloud, boxes, choices, { isOn: () => true }, { restrict: async all => all })
  const listed = objects.known()
  await pass(1)
  await listed
  const [marked] = objects.markers.list.records.value ?? []
  const [drawn] = objects.tools.list.records.value ?? []
  if (!marked || !drawn) throw new Error('nothing on the map')
  const [photo, trashed] = local.world.media.map(({ guid, device }) => ({ imageGuid: guid, deviceId: device.id }))
  if (!photo || !trashed) throw new Error('no photos')
  const shown = new LocalCamerasUseCase(new CamerasDbProvider(boxes), new GroupsDbProvider(boxes))
  const pictures = { forget: () => {} } as never
  return {
    cloud,
    objects,
    marked,
    drawn,
    photo,
    trashed,
    groups: new CamerasGroupUseCase(cloud, shown),
    files: new CloudGalleryUseCase(cloud, { isOn: () => false } as never, shown),
    feeders: new FeederProgramUseCase(cloud, choices),
    debts: new Debts(
      new CardsUseCase(cloud),
      { known: new BehaviorSubject(new Map()), present: async () => undefined },
      { refresh: async () => {} },
      choices,
    ),
    herd: new DeerProfileUseCase(cloud, pictures, pictures),
    camera: deviceCalled('Scrape Line'),
    feeder: deviceCalled('Oak Flat Feeder'),
    foreign: deviceCalled('Mercer Pond'),
    ending: deviceCalled('Ferry Landing'),
    offered: deviceCalled('Mercer Saltlick'),
  }
}

/** What differs between two days that went alike: times, the ids of what is new, and signatures. */
const passing = new RegExp(
  [
    /(?<="(id|deerProfileId|expiredUnixTime)":)\d+/,
    /(?<="(Markers_|MapTools_|slot)|deer-avatars\/)\d+/,
    /(?<=\d)T\d\d:\d\d:[\d.]+Z?/,
    /(?<=Token":")[^"]+/,
    /\?Expires=[^"]*/,
  ]
    .map(({ source }) => source)
    .join('|'),
  'g',
)

/** How it ends for the user, and what the cloud has then. */
async function endOf([change, question]: readonly [Change, Question], harm?: Harm): Promise<readonly unknown[]> {
  vi.setSystemTime('2026-11-03T15:00:00Z')
  const local = new Cloud()
  // A few photos are enough, and made much sooner.
  const { scenes, devices } = local.world
  const order = { devices: devices.slice(0, 3), scenes, count: 60, now: Date.now(), random: seeded('few') }
  const media = takeMedia(order).map((item, at) => ({ ...item, isTrashed: at % 2 === 1 }))
  Object.defineProperty(local.world, 'media', { value: media })
  const line = serve(local)
  const phone = await startPhone(local)
  line.harm = harm
  const begun = change(phone)
  const ended = Promise.resolve(begun instanceof Promise ? begun : phone.cloud.send(begun)).then(
    () => 'done',
    error => AppFailure.from(error).kind,
  )
  let isOver = false
  void ended.then(() => {
    isOver = true
  })
  while (!isOver) await pass(1)
  if (line.harm) throw new Error('Nothing was sent')
  // Devices come to an end, and what is there twice goes.
  await pass(40)
  const told = JSON.stringify(await phone.cloud.send(question(phone)))
  local.stop()
  return [await ended, JSON.parse(told.replace(passing, '0'))]
}

it.each(Object.entries(changes))('%s is there once, whatever becomes of the answer', async (_, change) => {
  const good = await endOf(change)
  expect(good[0]).toBe('done')
  for (const harm of harms) expect([harm, ...(await endOf(change, harm))]).toEqual([harm, ...good])
})
