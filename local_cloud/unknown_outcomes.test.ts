/*
 * Replaces `fetch` with an in-process cloud and runs each entry of a table of changes six times:
 * once undisturbed, then once per response fault. A run builds its own cloud, signs in a phone,
 * arms the fault, starts the change, moves a fake clock until the change settles, and then sends
 * the query paired with it. The fault travels through one small object: the run sets it, and the
 * `fetch` stub clears it at the first request that counts as a change. Arming therefore has to
 * come after sign-in and loading. The clock and `fetch` are global, so runs must follow one
 * another and never overlap.
 */
import { BehaviorSubject } from 'rxjs'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { ApiCall } from '../src/cloud/api_call'
import * as account from '../src/cloud/api_calls/account'
import { estimateBuckScore } from '../src/cloud/api_calls/buck_scoring'
import * as groups from '../src/cloud/api_calls/camera_groups'
import { setEstrousDate } from '../src/cloud/api_calls/deer_activity_forecast'
import * as deer from '../src/cloud/api_calls/deer_profiles'
import { setReplacementTransferFlags } from '../src/cloud/api_calls/device_replacement'
import * as settings from '../src/cloud/api_calls/device_settings'
import * as devices from '../src/cloud/api_calls/devices'
import * as calibration from '../src/cloud/api_calls/feeder_calibration'
import * as programs from '../src/cloud/api_calls/feeder_programs'
import * as firmware from '../src/cloud/api_calls/firmware_updates'
import * as gallery from '../src/cloud/api_calls/gallery'
import * as highQuality from '../src/cloud/api_calls/high_quality_versions'
import * as objects from '../src/cloud/api_calls/map_markers_lines_and_areas'
import * as notifications from '../src/cloud/api_calls/notifications'
import { activateDevice, startOnboarding } from '../src/cloud/api_calls/onboarding'
import { checkPaymentStatus } from '../src/cloud/api_calls/payment_cards'
import * as mediaRequests from '../src/cloud/api_calls/photo_or_video_requests'
import * as plans from '../src/cloud/api_calls/plan_changes'
import { getCameraPlanById, getCamerasPlan } from '../src/cloud/api_calls/plans'
import { applyPromoCodes } from '../src/cloud/api_calls/promo_codes'
import { sendUserFeedback } from '../src/cloud/api_calls/rate_app_response'
import { getProfile, getUserSettings, login } from '../src/cloud/api_calls/session'
import * as sharing from '../src/cloud/api_calls/sharing'
import * as tags from '../src/cloud/api_calls/tags_and_recognized_animals'
import { CloudProvider } from '../src/cloud/cloud_provider'
import { CamerasGroupUseCase } from '../src/domain/devices/cameras_group_use_case'
import { CamerasDbProvider } from '../src/domain/devices/stored_on_phone/cameras_db_provider'
import { GroupsDbProvider } from '../src/domain/devices/stored_on_phone/groups_db_provider'
import { LocalCamerasUseCase } from '../src/domain/devices/stored_on_phone/local_cameras_use_case'
import { FeederProgramUseCase } from '../src/domain/feeders/feeder_program_use_case'
import { CloudGalleryUseCase } from '../src/domain/gallery/cloud_gallery_use_case'
import { CardsUseCase } from '../src/domain/plans/payment_cards_use_case'
import { PendingPaymentStore } from '../src/domain/plans/pending_payment_store'
import { UnpaidBillsUseCase } from '../src/domain/plans/unpaid_bills_use_case'
import { DeerProfileDraft, DeerProfileUseCase } from '../src/features/deer_profiles/deer_profile_use_case'
import { TrashUseCase } from '../src/features/gallery/trash_use_case'
import { MapObjectsUseCase } from '../src/features/map/objects/data/map_objects_use_case'
import { AppFailure } from '../src/kernel/failure'
import { ServerData } from '../src/kernel/server_data'
import { hasLiveViewFeature } from '../src/models/camera/camera_plan_model'
import type { DeviceSettingsAndAppliedState } from '../src/models/camera/device_settings_from_server'
import { getEditableFieldsOfDeerProfile } from '../src/models/deer/deer_profile'
import { unrestrictedGalleryFilter } from '../src/models/gallery/filter_model'
import { createGalleryFilterRequest } from '../src/models/gallery/filter_request_model'
import { allMapObjectsFilter } from '../src/models/map_objects/map_object_categories'
import { InMemoryDurableStore } from '../src/storage/in_memory_durable_store'
import { createInMemoryPreferenceStore } from '../src/storage/in_memory_preference_store'
import { waitMilliseconds } from '../src/utils/wait_milliseconds'
import { accounts, password } from './accounts'
import { Cloud } from './cloud'
import type { Reply } from './family'
import { seeded } from './pictures/random'
import { findRoutes } from './routes'
import { answer } from './server'
import { createMedia } from './world/media'

// If the response to a change is lost, the app often finds out by itself whether the server has applied the change.
// These tests send many kinds of changes to the local cloud and simulate a problem with the first response. In the end,
// the server must have the same data as without the problem, and the app must report success.

const { main: routes } = await findRoutes()

/** What happens to the first response, after the request was handled. */
const responseFaults = ['unreadable', 'lost', 'silent', 'twice', 'outage'] as const
/**
 * Derived from the array, so a fault added there joins both the type and the loop of the test. It
 * also needs a branch in `serve`, because without one the reply passes through undisturbed.
 */
type ResponseFault = (typeof responseFaults)[number]

/**
 * The parts of a signed-in app that the tests use, and some devices, photos and map objects for the tests to change.
 */
type Phone = Awaited<ReturnType<typeof startPhone>>
/**
 * A change is either a description of a call, which `outcomeOf` still has to send, or a promise of
 * work that is already running. `outcomeOf` tells them apart with `instanceof Promise`.
 */
type Change = (phone: Phone) => ApiCall<unknown> | Promise<unknown>
/**
 * Unlike a change, a query is always an unsent call. `outcomeOf` sends it only after the change
 * has settled and another 40 seconds have passed.
 */
type Query = (phone: Phone) => ApiCall<unknown>

/**
 * Serves as a new feeding time and, under an existing id, as the content of a changed one.
 * `weekend` spreads it and overrides the undefined `id`.
 */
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

const getGroups = () => groups.getGroups()
const getShares = () => sharing.getSharingStates()
const getCameras = () => devices.getCameras()
const getPrograms = () => programs.getFeederPrograms()
const getMapObjects = () => objects.filterMapObjects(allMapObjectsFilter)
const getPlan = ({ camera }: Phone) => getCamerasPlan([camera.key], true)
const getSettings = ({ camera }: Phone) => settings.getDeviceSettings(camera.key)
/**
 * Asks for up to 100 photos, more than the 60 that `outcomeOf` requests for its cloud, so that the
 * limit doesn't hide an effect of a change.
 */
const getPhotos = () => gallery.getImages(createGalleryFilterRequest(unrestrictedGalleryFilter, { takeCount: 100 }))
/**
 * Uses the same filter as `getPhotos`. `isTrashed` comes after the spread so that it wins over a
 * value the filter request may contain.
 */
const getTrash = () =>
  gallery.getImagesList({
    ...createGalleryFilterRequest(unrestrictedGalleryFilter, { takeCount: 100 }),
    isTrashed: true,
  })

/**
 * Ids of groups that the local cloud has from the start, since the changes rename, delete, fill
 * and reorder them. If its initial data changes, these numbers must follow.
 */
const [creek, favorites] = [1707951, 1707950]
/**
 * An existing program and one of its feeding times. The same rule holds as for the group ids: both
 * must match the local cloud's initial data.
 */
const [program, slotId] = [61, '61a']
const weekend = { id: program, name: 'Weekend extra', timeSlots: [{ ...slot, id: slotId }], feeders: [] }
/**
 * Pairs the value to send with a check for whether a device already has it. Both must name the
 * same setting and the same number, otherwise the check would answer for a different change than
 * the one sent.
 */
const burst = {
  settings: { photoBurst: 3 },
  // Without known settings, the optional chaining gives undefined, which isn't 3, so the answer is
  // false: the setting counts as not there yet.
  isThere: (current: DeviceSettingsAndAppliedState | undefined) => current?.values.get('photoBurst') === 3,
}
/**
 * The setup test reuses this object but replaces `physicalDeviceIdentifier` with the key of a
 * device that already exists. Only the test of a new device sends it as it stands.
 */
const newDevice = {
  originalDeviceIdentifier: '860000000000101',
  physicalDeviceIdentifier: '301_860000000000101',
  deviceName: 'Spare',
  model: '301',
  ownerUserEmail: accounts.ranch.email,
  location: { latitude: 34.6, longitude: -94.1, state: null, city: null },
}
const getDeer = () => deer.getDeerProfiles()
/**
 * The time is fixed instead of taken from the clock, so the notes are identical in each run and
 * can be compared.
 */
const deerNotes = getEditableFieldsOfDeerProfile(undefined, {
  wall: Temporal.PlainDateTime.from('2026-11-01T07:00'),
  isUtc: true,
})
/**
 * The query for a new account signs in with this email and password, so it can only succeed if the
 * account was really created.
 */
const newcomer = { name: 'Ann', lastName: 'Lee', email: 'ann@x.com', password, regionCode: 'US' } as const

type Device = Phone['camera']
/**
 * The order of the arguments matters: the device that takes over comes first, the one it replaces
 * second. Swapping them would reverse the direction of the transfer.
 */
const pairOf = (device: Device, old: Device) => ({ newDevice: device.key, oldDevice: old.key })
/**
 * Writes straight into the local cloud's device instead of sending a request. That way the
 * preparation doesn't use up the fault, which stays armed for the transfer itself. Both flags
 * start as null, so a transfer that sets them leaves a visible difference.
 */
function setReplacement(device: Device, oldKey: string): void {
  const flags = { isSettingsTransferred: null, isLocationTransferred: null }
  device.replacement = { id: 7, oldKey, status: 'OnboardingCompleted', ...flags }
}

/** Each change, with the request that shows its effect. */
const changes: Readonly<Record<string, readonly [Change, Query]>> = {
  'a new group': [({ groups, camera }) => groups.addToGroupNamed('Creek', camera.key), getGroups],
  'a group’s name': [() => groups.renameGroup(creek, 'Creek'), getGroups],
  'a deleted group': [({ groups }) => groups.deleteGroup(creek), getGroups],
  'devices for a group': [({ camera }) => groups.addDevicesToGroup(creek, [camera.key]), getGroups],
  'devices removed from a group': [({ camera }) => groups.removeDevicesFromGroup(favorites, [camera.key]), getGroups],
  'the order in a group': [({ camera }) => groups.setGroupDevicesOrder(favorites, [camera.key]), getGroups],
  'the groups’ order': [() => groups.setGroupsOrder([creek, favorites]), getGroups],
  'the devices’ order': [({ camera }) => groups.setCamerasOrder(17079, [camera.id]), getCameras],
  'a shared device': [
    ({ camera }) => sharing.setAccessRights(['a@x.com'], new Map([[camera.key, 'viewOnly']])),
    getShares,
  ],
  'a device that is no longer shared': [
    ({ camera }) => sharing.unshareMultiple([camera.key], [accounts.cabin.email]),
    getShares,
  ],
  'an accepted share offer': [({ offered }) => sharing.acceptShare(offered.key), getCameras],
  'a declined share offer': [({ offered }) => sharing.refuseShare(offered.key), sharing.getShareInvites],
  'a shared device that is removed': [
    ({ foreign }) => sharing.refuseMultipleShares([accounts.ranch.email], [foreign.key]),
    getCameras,
  ],

  'a new device': [() => activateDevice('trail-camera', newDevice), getCameras],
  'the setup of a device': [
    ({ camera }) => {
      // Prepares the device inside the local cloud before the call is built. No request is
      // involved, so the fault still waits for the onboarding request.
      camera.setup = { sim: 'Activated', lifecycle: 'Idle', carrier: 'Att', isDualSim: false }
      return startOnboarding('trail-camera', { ...newDevice, physicalDeviceIdentifier: camera.key })
    },
    getCameras,
  ],
  'what a replacement takes over': [
    ({ camera, feeder }) => {
      // The replacement has to exist before the flags are sent, because they describe what this
      // replacement takes over. Here the feeder plays the old device.
      setReplacement(camera, feeder.key)
      return setReplacementTransferFlags(pairOf(camera, feeder), {
        isSettingsTransferred: true,
        isLocationTransferred: true,
      })
    },
    getCameras,
  ],
  'a transferred plan': [
    ({ camera, ending }) => {
      // Marks the camera as the replacement of the device whose plan it takes over. The same two
      // keys, in the same order, then go into the transfer.
      setReplacement(camera, ending.key)
      return plans.transferCameraPlan(camera.key, ending.key)
    },
    getCameras,
  ],
  'an erased memory card': [({ camera }) => devices.formatSd(camera.key), getSettings],
  'a new firmware': [({ camera }) => firmware.firmwareUpdate(camera.key), getCameras],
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
    getCameras,
  ],
  'the peak of the rut at a device': [({ camera }) => setEstrousDate(camera.key, { month: 11, day: 9 }), getCameras],
  'a device’s settings': [({ camera }) => settings.setDeviceSettings(camera.key, burst, Date.now()), getSettings],
  'several devices’ settings': [
    ({ camera }) => settings.setSettingsOfMultipleDevices(new Map([[camera.key, burst]]), Date.now()),
    getSettings,
  ],
  'a photo on demand': [
    ({ camera }) => mediaRequests.requestOnDemand(camera.key, 'photo', false),
    ({ camera }) => devices.getCameraStates([camera.key]),
  ],
  'a hopper’s size': [
    ({ feeder }) => settings.setHopperSize(feeder.id, 300),
    ({ feeder }) => settings.getHopperSize(feeder.id),
  ],

  'a new marker': [({ objects }) => objects.markers.create(marker), getMapObjects],
  'a changed marker': [({ objects, marked }) => objects.markers.update({ ...marked, name: 'Moved' }), getMapObjects],
  'a deleted marker': [({ objects, marked }) => objects.markers.delete(marked), getMapObjects],
  'a new line': [({ objects }) => objects.tools.create(line), getMapObjects],
  'a changed line': [({ objects, drawn }) => objects.tools.update({ ...drawn, name: 'Moved' }), getMapObjects],
  'a shared marker': [({ marked }) => objects.shareMapObject(marked.markerId), getMapObjects],
  'a marker’s photo': [
    () => objects.uploadMarkerImage(new File(['jpeg'], 'buck.jpg', { type: 'image/jpeg' })),
    getMapObjects,
  ],

  'a new program': [({ feeders }) => feeders.createProgram('Evening', [slot], []), getPrograms],
  'a program’s name': [() => programs.renameFeederProgram(program, 'Evening'), getPrograms],
  'a deleted program': [({ feeders }) => feeders.deleteProgram(program), getPrograms],
  'a feeder’s program': [({ feeder }) => programs.assignFeederProgram(feeder.id, program), getPrograms],
  'a program removed from a feeder': [
    ({ feeder }) => programs.deleteDeviceFeederProgram(feeder.id, program),
    getPrograms,
  ],
  'a disabled program': [({ feeder }) => programs.activateFeederProgram(feeder.id, program, false), getPrograms],
  'a new feeding time': [({ feeders }) => feeders.addTimeSlot(weekend, slot), getPrograms],
  'a changed feeding time': [() => programs.updateTimeSlot(program, slotId, slot), getPrograms],
  'a disabled feeding time': [() => programs.enableTimeSlot(program, slotId, false), getPrograms],
  'a deleted feeding time': [() => programs.deleteTimeSlot(program, slotId), getPrograms],
  'a measured hopper': [
    async ({ cloud, feeder }) =>
      cloud.send(calibration.fillHopper(feeder.id, await cloud.send(calibration.getFeederCalibration(feeder.id)))),
    ({ feeder }) => calibration.getFeederCalibration(feeder.id),
  ],
  'a canceled measurement of a hopper': [
    ({ feeder }) => calibration.cancelCalibration(feeder.id),
    ({ feeder }) => calibration.getFeederCalibration(feeder.id),
  ],

  'a new deer': [({ herd }) => herd.save(new DeerProfileDraft(), { ...deerNotes, name: 'Tines' }, 'keep'), getDeer],
  'a changed deer': [() => deer.updateDeerProfile(1, { ...deerNotes, name: 'Tines' }), getDeer],
  'a deleted deer': [() => deer.deleteDeerProfile(1), getDeer],
  'a deer’s avatar': [
    ({ photo }) => deer.uploadDeerAvatar(1, { ...photo, picture: new Blob(['jpeg']) }),
    () => deer.getDeerProfile(1),
  ],
  'a deleted avatar of a deer': [() => deer.deleteDeerAvatar(1), getDeer],

  'a favorite': [({ photo }) => gallery.updateFavorites([{ ...photo, isFavorite: true }]), getPhotos],
  'a photo’s tags': [({ photo }) => gallery.updateImage({ ...photo, tags: [{ name: 'Tines' }] }), getPhotos],
  'a tag for several photos': [({ photo }) => tags.setTags([photo], ['Tines']), getPhotos],
  'deleted photos': [({ photo, files }) => files.deleteItems([photo]), getPhotos],
  'all photos deleted': [
    () => gallery.deleteUserImages(createGalleryFilterRequest(unrestrictedGalleryFilter, {})),
    getPhotos,
  ],
  'permanently deleted photos': [({ trash, trashed }) => trash.change('remove', [trashed]), getTrash],
  'restored photos': [({ trash, trashed }) => trash.change('restore', [trashed]), getTrash],
  'an emptied trash': [({ trash, trashed }) => trash.changeAllBut('remove', [], [trashed]), getTrash],
  'a restored trash': [({ trash, trashed }) => trash.changeAllBut('restore', [], [trashed]), getTrash],
  'a requested high-quality version': [({ photo }) => highQuality.requestHq(photo, false), getPhotos],
  'a canceled high-quality version': [({ photo }) => highQuality.cancelHq(photo), getPhotos],
  'a buck’s score': [({ photo }) => estimateBuckScore({ ...photo, ownerUserId: 17079 }), getPhotos],

  'a canceled plan': [({ camera }) => plans.unsubscribeCameraPlan(camera.key), getPlan],
  'a withdrawn cancellation of a plan': [({ ending }) => plans.cancelUnsubscribing(ending.key), getPlan],
  'a withdrawn downgrade': [({ camera }) => plans.cancelDowngrading(camera.key), getPlan],
  'a paused plan': [({ camera }) => plans.updateReactivationPeriod(camera.key, 2), getPlan],
  'removed live view': [({ camera }) => plans.removeFeatureSubscription(camera.key, 1), getPlan],
  'the plan after a pause': [
    ({ camera }) =>
      plans.updateReactivationPlan({
        basicSubscriptionId: 4,
        physicalDeviceIdentifier: camera.key,
        paymentCardId: 'card',
      }),
    getPlan,
  ],
  'continued live view': [
    ({ camera: { key } }) =>
      plans.addFeatureSubscription(key, 1, ask => ask(getCameraPlanById(key, true)).then(hasLiveViewFeature)),
    getPlan,
  ],
  'a redeemed promo code': [({ camera }) => applyPromoCodes(camera.key, ['SEASON20'], 'repeat'), getPlan],
  'a paid bill': [
    async ({ unpaidBills }) => {
      // Paying needs the amount and the card of the current debt, so the debt is loaded first.
      // Without a debt or a card, `result` isn't 'paid' and the error below is thrown.
      const { data: debt } = await unpaidBills.debt.load()
      const result = debt?.card && (await unpaidBills.pay(debt.amount, debt.card))
      // `pay` reports its result as a value, so another result than 'paid' has to be turned into
      // an error here. Otherwise `outcomeOf` would count an unpaid bill as done.
      if (result !== 'paid') throw new Error(`The bill wasn’t paid: ${result}`)
    },
    checkPaymentStatus,
  ],
  'another payment card': [({ camera }) => plans.changePaymentCardForCameraPlan(camera.key, 'card'), getPlan],
  'another payment card, soon after the plan after a pause': [
    async ({ cloud, camera: { key } }) => {
      // The older change names card 'ranch-1' and the newer one 'ranch-2'. The data after a fault
      // must equal the undisturbed result, so a late repetition of the older change must not bring
      // back a card that the newer one replaced.
      const plan = { basicSubscriptionId: 4, physicalDeviceIdentifier: key, paymentCardId: 'ranch-1' }
      const older = cloud.send(plans.updateReactivationPlan(plan))
      // Lets the older request go first, so that the fault meets it and not the newer one. The
      // wait runs on the fake clock, which the loop in `outcomeOf` moves forward.
      await waitMilliseconds(100)
      // Both changes must succeed: if either is rejected, `Promise.all` rejects too and the
      // outcome is no longer 'done'.
      await Promise.all([older, cloud.send(plans.changePaymentCardForCameraPlan(key, 'ranch-2'))])
    },
    getPlan,
  ],

  'a phone registered for notifications': [() => notifications.addPushEndpoint('channel'), getProfile],
  'a phone unregistered from notifications': [() => notifications.removePushEndpoint('channel'), getProfile],
  'disabled notifications': [() => notifications.setUserNotificationSettings(false), getUserSettings],
  'a device without notifications': [
    ({ camera }) => notifications.setDevicesNotificationSettings([{ deviceId: camera.id, isEnabled: false }]),
    getCameras,
  ],
  'a reset counter of new photos': [({ camera }) => notifications.resetPhotosPushCounter([camera.key]), getCameras],

  'postponed feedback': [
    ({ camera }) => {
      // Gives the local cloud's device a request for feedback, so that postponing has something to
      // act on. The query for the cameras then shows what became of it.
      camera.reports.add('FeedbackRequired')
      return sendUserFeedback('postpone')
    },
    getCameras,
  ],
  'a new account': [() => account.signUp(newcomer), () => login(newcomer.email, newcomer.password)],
  'another name': [() => account.updateProfile({ name: 'Wally', lastName: 'B', mobilePhone: null }), getProfile],
  'a new password': [
    () => account.changePassword(accounts.ranch.email, { currentPassword: password, newPassword: 'Blacktail#2' }, true),
    () => login(accounts.ranch.email, 'Blacktail#2'),
  ],
}

// Only these three are faked; other timers and the microtask queue keep running for real. Timeouts
// and retry delays of the app therefore elapse only when `pass` moves the clock, which makes long
// waits quick.
beforeEach(() => void vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] }))
// Undoes the two global replacements, the clock and `fetch`, even after a failed test, so that
// nothing leaks into the next one.
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

/**
 * POST requests that only read or sign in and so must not use up the fault. The expression is
 * anchored at the end: a path ending in `/images` matches, one ending in `/images/favorites`
 * doesn't. A new reading POST route belongs here, otherwise it could take the fault meant for the
 * change.
 */
const readOnlyPosts = /\/(login|filter|device-management\/devices(\/settings)?|images|images-list)$/

/** Replaces `fetch` with the local cloud. If `fault` is set, it applies to the response of the next change. */
function serve(local: Cloud): { fault: ResponseFault | undefined } {
  // The caller and the stub share this one object. `outcomeOf` arms the fault through it and later
  // checks whether it was used, so it must be mutated and not replaced.
  const state: { fault: ResponseFault | undefined } = { fault: undefined }
  vi.stubGlobal('fetch', async (url: URL, init: RequestInit) => {
    const { method = 'GET', body: sent } = init
    // Wrapping the form in a `Response` makes the platform encode it as multipart and produce the
    // matching content type with its boundary, as a real `fetch` would.
    const form = sent instanceof FormData ? new Response(sent) : undefined
    // The form's headers come last, so its content type with the boundary wins over one of the
    // same name from the app.
    const headers = Object.fromEntries([...(init.headers as Headers), ...(form?.headers ?? [])])
    // A form arrives as raw bytes, other content as parsed JSON. A request without a body keeps
    // its undefined or null.
    const body = form ? Buffer.from(await form.arrayBuffer()) : sent && JSON.parse(String(sent))
    const call = { cloud: local, method, path: url.pathname, query: url.searchParams, headers, body }
    const { fault } = state
    const isReadOnly = method === 'GET' || (method === 'POST' && readOnlyPosts.test(url.pathname))
    // The server handles the request before any fault applies. In every fault case the change has
    // thus reached the server, and only the news of it goes wrong.
    let reply = await answer(routes, call)
    // Reads pass through and leave the fault armed for the next change.
    if (fault === undefined || isReadOnly) return toResponse(reply)
    // Cleared before the fault plays out, so later requests, such as a retry or a check of the
    // current data, get ordinary replies.
    state.fault = undefined
    // `fetch` rejects with a `TypeError` when the network fails, so the app sees the same kind of
    // error here.
    if (fault === 'lost') throw new TypeError('Failed to fetch')
    // This promise never resolves; it only rejects once the app aborts the request. A request
    // without a signal would wait forever, and the loop in `outcomeOf` would not end.
    if (fault === 'silent') await new Promise((_, reject) => init.signal?.addEventListener('abort', reject))
    // Handles the same call a second time, as if the request had been delivered twice. The app
    // gets the second reply, which may differ from the first, for example when the item is already
    // deleted.
    if (fault === 'twice') reply = await answer(routes, call)
    // Reports a server error although the change took effect, so the status alone would mislead
    // the app.
    if (fault === 'outage') return toResponse({ status: 500, body: { errors: [{ code: 'InternalError' }] } })
    // The extra brace and the cut make the body invalid JSON under the default status 200. For
    // example, `{"id":12345}` becomes `{{"id":123`. A reply without a body becomes `{undefined`,
    // which can't be parsed either.
    return fault === 'unreadable' ? new Response(`{${JSON.stringify(reply.body)?.slice(0, 9)}`) : toResponse(reply)
  })
  return state
}

/**
 * Goes second by second and lets promise callbacks run in between, so that a timer started by one
 * step can still fire in a later one.
 */
async function pass(seconds: number): Promise<void> {
  for (let second = 0; second < seconds; second++) await vi.advanceTimersByTimeAsync(1000)
}

/**
 * A missing body must become null and not a string, because the constructor of `Response` throws
 * if a status such as 204 comes with a body.
 */
const toResponse = ({ status, body }: Reply): Response =>
  new Response(body === undefined ? null : JSON.stringify(body), { status })

/**
 * Needs `serve` to have replaced `fetch`, because it signs in and loads the map. It takes the
 * device and photo objects from the same local cloud that answers the requests.
 */
async function startPhone(local: Cloud) {
  const cloud = new CloudProvider([], [])
  cloud.main.accessToken = (await cloud.send(login(accounts.ranch.email, password))).accessToken
  // Returns the local cloud's own object, not a copy, which is why changes can prepare a device by
  // assigning to it. A missing name throws at once instead of failing later in an unrelated place.
  const deviceNamed = (deviceName: string) => {
    const device = local.world.devices.find(({ name }) => name === deviceName)
    if (!device) throw new Error(`no ${deviceName}`)
    return device
  }
  // Reads find nothing and the five writing methods answer true without storing anything. What the
  // app knows in these tests must therefore come from the server or its memory.
  const emptyDatabase = {
    get: async () => undefined,
    getAll: async () => [],
    ...Object.fromEntries(
      ['put', 'delete', 'deleteKeys', 'change', 'replaceAll'].map(each => [each, async () => true]),
    ),
  } as never
  const preferences = createInMemoryPreferenceStore()
  const objects = new MapObjectsUseCase({
    cloud,
    keyValueStore: emptyDatabase,
    preferences,
    gatekeeper: { isOn: () => true },
    categories: { restrict: async (all: readonly string[]) => all },
  } as never)
  // Loading is started first, then the clock moves, and only then is the result awaited. Awaiting
  // at once could hang, because faked timers stand still until `pass` is called.
  const loaded = objects.waitForLists()
  await pass(1)
  await loaded
  const [marked] = objects.markers.list.records.value ?? []
  const [drawn] = objects.tools.list.records.value ?? []
  if (!marked || !drawn) throw new Error('nothing on the map')
  // Takes the first two items. `outcomeOf` marks items with an odd index as trashed, so index 0 is
  // a photo in the gallery and index 1 one in the trash.
  const [photo, trashed] = local.world.media.map(({ guid, device }) => ({ imageGuid: guid, deviceId: device.id }))
  if (!photo || !trashed) throw new Error('no photos')
  const localCameras = new LocalCamerasUseCase(
    new CamerasDbProvider(emptyDatabase),
    new GroupsDbProvider(emptyDatabase),
  )
  const files = new CloudGalleryUseCase(cloud, { isOn: () => false } as never, localCameras)
  const pictures = { forget: () => {} } as never
  return {
    cloud,
    objects,
    marked,
    drawn,
    photo,
    trashed,
    groups: new CamerasGroupUseCase(cloud, localCameras),
    files,
    trash: new TrashUseCase(cloud, files),
    feeders: new FeederProgramUseCase(cloud, preferences),
    unpaidBills: new UnpaidBillsUseCase(
      new CardsUseCase(cloud),
      { byDevice: new BehaviorSubject(new Map()), fetchCurrent: async () => undefined },
      { request: new ServerData(async () => {}) },
      new PendingPaymentStore(new InMemoryDurableStore(), Promise.resolve('1')),
    ),
    herd: new DeerProfileUseCase(cloud, pictures, pictures),
    camera: deviceNamed('Scrape Line'),
    feeder: deviceNamed('Oak Flat Feeder'),
    foreign: deviceNamed('Mercer Pond'),
    ending: deviceNamed('Ferry Landing'),
    offered: deviceNamed('Mercer Saltlick'),
  }
}

/** Matches what differs between equal runs: times, ids of new objects, tokens and signatures. */
const variableParts = new RegExp(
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

/** Makes a change in a new local cloud. Returns the outcome for the user, and the server's data afterwards. */
async function outcomeOf(
  [change, query]: readonly [Change, Query],
  fault?: ResponseFault,
): Promise<readonly unknown[]> {
  // Each run starts at the same moment, even though the previous one moved the clock. Dates that
  // depend on the current time then agree between runs.
  vi.setSystemTime('2026-11-03T15:00:00Z')
  const local = new Cloud()
  // Uses only a few photos, because creating all of them for each test would be slow.
  const { scenes, devices } = local.world
  // The fixed seed and the fixed time give each run the same photos, without which the results
  // couldn't be compared.
  const order = { devices: devices.slice(0, 3), scenes, count: 60, now: Date.now(), random: seeded('few') }
  // Trashes every second item, so that the gallery and the trash both have content for the tests
  // to change.
  const media = createMedia(order).map((item, at) => ({ ...item, isTrashed: at % 2 === 1 }))
  // Must happen before `startPhone`, which picks its photo and its trashed photo from this list.
  Object.defineProperty(local.world, 'media', { value: media })
  const responses = serve(local)
  const phone = await startPhone(local)
  // Armed only now, so that no request of the sign-in or of the first loading can take the fault.
  responses.fault = fault
  const started = change(phone)
  // Turns success into 'done' and an error into its kind, so that both can be compared as plain
  // values. The handlers are attached immediately, which keeps an early failure from becoming an
  // unhandled rejection.
  const ended = Promise.resolve(started instanceof Promise ? started : phone.cloud.send(started)).then(
    () => 'done',
    error => AppFailure.from(error).kind,
  )
  // The state of a promise can't be read directly, so this flag tells the loop below when to stop.
  let isOver = false
  void ended.then(() => {
    isOver = true
  })
  // Simply awaiting `ended` would hang as soon as the app waits for a timeout or a retry, because
  // the fake clock moves only through `pass`.
  while (!isOver) await pass(1)
  // A fault that is still armed means that no request counted as a change. The test would then
  // pass without having tested anything.
  if (responses.fault) throw new Error('Nothing was sent')
  // Gives the devices time to finish, and the app time to remove duplicates.
  await pass(40)
  // By now the fault is used up, so the query gets an undisturbed reply that shows what the server
  // really holds.
  const data = JSON.stringify(await phone.cloud.send(query(phone)))
  local.stop()
  // Replacing with 0 keeps the text valid JSON: `"id":42` becomes `"id":0`, and
  // `2026-11-03T15:00:07Z` becomes `2026-11-030`. The day is still compared, the time is not.
  return [await ended, JSON.parse(data.replace(variableParts, '0'))]
}

it.each(Object.entries(changes))('takes effect once, whatever happens to the response: %s', async (_, change) => {
  // The undisturbed run supplies the expected data, so the table needs no expected values of its
  // own.
  const expected = await outcomeOf(change)
  // Without this check, a change that fails even undisturbed could match equally failing runs and
  // pass.
  expect(expected[0]).toBe('done')
  // The fault's name stands on both sides, so it never causes a difference itself but shows in the
  // message which fault did.
  for (const fault of responseFaults) expect([fault, ...(await outcomeOf(change, fault))]).toEqual([fault, ...expected])
})
