/*
 * Maps the app's HTTP requests to prepared answers, as a table that the demo's interceptor
 * searches by method and path. An answer reads IDs or options from the body or query through the
 * small helpers at the end, selects demo records, and wraps them with json, account or photos, of
 * which the last two also shift dates towards today. An undefined result passes through json and
 * account and tells the interceptor that the demo doesn't support the request. The table is built
 * while the module loads, but its answers run per request, so they may use constants declared
 * further down.
 */
import type { CloudRequest, CloudResponse } from '../http_client'
import {
  appVersionsResponseInDemoMode,
  createDemoMediaAccessToken,
  demoBillingHistory,
  demoPaymentCard,
  demoUserProfile,
  demoUserSettings,
} from './demo_account'
import {
  demoCameraGroups,
  demoCameraStatuses,
  demoCameras,
  demoDeviceSharingInvitations,
  demoDeviceStatusEvents,
  demoDeviceStatusEventTypes,
  firstDemoCameraId,
  mostRecentDemoDeviceSyncTimeMs,
  secondDemoCameraId,
} from './demo_devices'
import {
  demoMapAreaSoilData,
  demoMapLinesAndAreas,
  demoMapObjectCategories,
  demoMarkers,
  filterDemoMapObjects,
} from './demo_map_objects'
import {
  demoAnimalKinds,
  demoMedia,
  demoUserTags,
  getDemoRecognizedAnimals,
  latestDemoMediaPerCamera,
  latestDemoMediaTimeMs,
} from './demo_media'
import { createDemoPhotoCounts } from './demo_photo_counts'
import { demoAvailablePlans, demoCameraPlans, getDemoPlanChangePrice } from './demo_plans'
import { getDemoDeviceSettings, getDemoDeviceState, saveDemoDeviceSettings } from './demo_settings'
import { demoStationHistory } from './demo_weather_station_history'
import { shiftDatesToToday } from './shift_dates'

export interface DemoServerEndpoint {
  /**
   * Compared exactly with the method of the request, so it must be in upper case as in the table.
   */
  readonly method: string
  /**
   * Compared with the path of the URL, which doesn't include the query.
   */
  readonly path: string
  /** Matches paths below `path`, but not `path` itself. */
  readonly isPrefix: boolean
  /** Returns undefined if the demo doesn't support the request. */
  readonly answer: (request: CloudRequest) => CloudResponse | undefined
}

type Answer = DemoServerEndpoint['answer']

/**
 * Requests use both versions of this path, sometimes for the same resource: a camera's settings
 * are read from v2 and written to v1.
 */
const devices = '/api/v1/device-management/devices'
const devicesV2 = '/api/v2/device-management/devices'
const mapObjects = '/api/v1/marker-management'
const plans = '/api/v4/subscription-management/camera-subscriptions'
const photoTracker = '/api/v1/ir-cache/photo-tracker'
/**
 * Not below the path of the cameras' plans, so the prefix entry for those plans doesn't catch
 * these requests.
 */
const basic = '/api/v4/subscription-management/basic/camera-subscriptions'

/**
 * The requests that the demo can respond to. If several entries match, an exact path takes precedence over a prefix,
 * and an earlier entry over a later one.
 */
export const demoServerEndpoints: readonly DemoServerEndpoint[] = [
  exact('POST', devicesV2, ({ body }) => json(ofRequestedDevices(demoCameras, deviceIdsInBody(body)))),
  exact('GET', '/api/v4/device-management/devices/status', request =>
    account({
      cameraStatuses: ofRequestedDevices(demoCameraStatuses, valuesInQuery(request, 'physicalDeviceIdentifier[]')).map(
        status => ({
          ...status,
          deviceState: getDemoDeviceState(status.physicalDeviceIdentifier),
        }),
      ),
    }),
  ),
  exact('GET', `${devicesV2}/state`, request => {
    // Unlike the status request above, this one doesn't treat an empty list as all devices:
    // without IDs, the response is an empty list.
    const ids = valuesInQuery(request, 'physicalDeviceIdentifier[]')
    // The key is plural but holds a single ID, so there is one record per camera.
    const states = ids.map(id => ({ physicalDeviceIdentifiers: id, deviceState: getDemoDeviceState(id) }))
    // Cameras whose on-demand state is off are left out, so the list can be empty even for known
    // cameras.
    return json(states.filter(({ deviceState }) => deviceState.onDemandState !== 'Off'))
  }),
  exact('POST', '/api/v1/device-management/ordered-devices', done),
  exact('PUT', `${devices}/sync`, ({ body }) => (removesDevice(body) ? undefined : json([]))),
  exact('GET', `${devices}/status-changed-events`, () => json(demoDeviceStatusEventTypes)),
  exact('GET', `${devices}/active-status-changed-events`, () => json(demoDeviceStatusEvents)),
  exact('GET', `${devices}/versions/all`, () => json(appVersionsResponseInDemoMode)),
  exact('GET', '/api/v1/device-management/share/awaited', () => json(demoDeviceSharingInvitations)),
  exact('GET', '/api/v1/device-management/group', () => json(demoCameraGroups)),
  exact('GET', '/api/v1/device-management/issues/check', ({ url: { searchParams } }) => {
    // Both parameters must match. The first camera, another topic or a missing parameter leads to
    // "NoIssues".
    const hasNewFirmware =
      searchParams.get('physicalDeviceId') === secondDemoCameraId &&
      searchParams.get('troubleshootingItem') === 'Firmware'
    return json(hasNewFirmware ? 'NewFwAvailable' : 'NoIssues')
  }),

  exact('GET', '/api/v1/device-management/pws/status/aggregation/history', ({ url }) =>
    json(demoStationHistory(url.searchParams)),
  ),

  ...([firstDemoCameraId, secondDemoCameraId] as const).flatMap(id => [
    exact('GET', `${devicesV2}/${id}/settings`, () => json(getDemoDeviceSettings(id))),
    exact('PUT', `${devices}/${id}/settings`, ({ body }) => {
      // Must run before the answer, so that the next request for the settings of this camera can
      // return the change.
      saveDemoDeviceSettings(id, body)
      return done()
    }),
    exact('POST', `${devices}/${id}/sd-card-format`, done),
    exact('PATCH', `/api/v1/subscription-management/camera-subscriptions/${id}/payment-card`, done),
  ]),
  exact('POST', `${devicesV2}/settings`, () => json({ deviceSettings: [] })),
  exact('PUT', `${devicesV2}/settings`, () => json([])),
  exact('PATCH', `${devices}/firmware/update`, done),
  exact('GET', '/api/v1/firmware-management/firmware/metadata/current', () =>
    json({ errors: [{ code: 'FirmwareNotFound', message: 'Firmware is not found' }] }, 400),
  ),

  ...['v6', 'v7', 'v8'].map(version =>
    exact('POST', `/api/${version}/file-manager/images`, ({ body }) =>
      photos({ images: ofRequestedDevices(demoMedia, deviceIdsInBody(body)).slice(skipCountInBody(body)) }),
    ),
  ),
  exact('POST', '/api/v3/file-manager/images/count', ({ body }) =>
    json(isTrashRequest(body) ? 0 : ofRequestedDevices(demoMedia, deviceIdsInBody(body)).length),
  ),
  // In the demo, this endpoint is only used for the trash, which is always empty.
  ...['v6', 'v7', 'v8'].map(version =>
    exact('POST', `/api/${version}/file-manager/images-list`, () => json({ images: [] })),
  ),
  ...['v3', 'v4'].map(version =>
    exact('GET', `/api/${version}/file-manager/images/latest`, () => photos(latestDemoMediaPerCamera)),
  ),
  exact('GET', '/api/v2/file-manager/tags', () => json(demoUserTags)),
  exact('GET', '/api/v1/file-manager/animal-classes', () => json(demoAnimalKinds)),
  exact('GET', '/api/v2/file-manager/images/animal-recognition', request =>
    json(getDemoRecognizedAnimals(valuesInQuery(request, 'imageGuids[]'))),
  ),
  exact('POST', '/api/v2/file-manager/images/animal-recognition', ({ body }) =>
    json(getDemoRecognizedAnimals((body as readonly { imageGuid: string }[]).map(item => item.imageGuid))),
  ),
  // The path ends with the photo's GUID or, in newer versions, with the camera's ID after it. Longer paths are other
  // requests, which the demo doesn't support.
  ...['v2', 'v3'].map(version =>
    below('GET', `/api/${version}/file-manager/images/`, ({ url }) => {
      // The first five parts of the path are the empty one before the leading slash, "api", the
      // version, "file-manager" and "images". For .../images/abc/cam, "abc" is the GUID and the
      // camera's ID is skipped. A third part, as in .../images/abc/cam/x, makes the request
      // unsupported.
      const [imageGuid, , isDeeper] = url.pathname.split('/').slice(5)
      // An unknown GUID is looked up as null instead of undefined, because undefined stands for an
      // unsupported request.
      return isDeeper ? undefined : photos(demoMedia.find(item => item.imageGuid === imageGuid) ?? null)
    }),
  ),

  exact('POST', `${mapObjects}/category/filter`, ({ body }) => json(filterDemoMapObjects(body))),
  exact('GET', `${mapObjects}/categories`, () => json(demoMapObjectCategories)),
  exact('GET', `${mapObjects}/stat`, () => json({ oldestMarker: null })),
  below('GET', `${mapObjects}/marker/`, ({ url }) => json(demoMarkers.find(each => each.markerId === lastPart(url)))),
  below('POST', `${mapObjects}/maptool/soildata/`, () => json(demoMapAreaSoilData)),
  below('GET', `${mapObjects}/maptool/`, ({ url }) =>
    json(demoMapLinesAndAreas.find(each => each.markerId === lastPart(url))),
  ),

  exact('POST', `${photoTracker}/tracker-groups`, request =>
    json(createDemoPhotoCounts(request.body as object, valuesInQuery(request, 'aggregations[]'))),
  ),
  exact('POST', `${photoTracker}/tracker-groups-perdevice`, request =>
    json(
      deviceIdsInBody(request.body).flatMap(physicalDeviceIdentifier =>
        createDemoPhotoCounts(
          request.body as object,
          valuesInQuery(request, 'aggregations[]'),
          physicalDeviceIdentifier,
        ).map(group => ({ ...group, physicalDeviceIdentifier })),
      ),
    ),
  ),

  exact('POST', '/api/v1/notification-manager/channel', done),
  exact('DELETE', '/api/v1/notification-manager/channel', done),
  exact('PATCH', '/api/v1/notification-manager/resetPhotosPushCounter', done),

  exact('GET', '/api/v1/user-management/user', () => account(demoUserProfile)),
  exact('GET', '/api/v2/user-management/user/settings', () => json(demoUserSettings)),
  exact('GET', '/api/v1/user-management/user/cards', () => account([demoPaymentCard])),
  exact('GET', '/api/v1/user-management/report/billing-history', () => account(demoBillingHistory)),
  exact('POST', '/api/v1/cloudfront-token', () => json(createDemoMediaAccessToken())),

  exact('GET', plans, request => {
    // Without IDs the list is empty. This differs from ofRequestedDevices, where no IDs mean all
    // devices.
    const ids = valuesInQuery(request, 'physicalDeviceIdentifiers[]')
    return account(demoCameraPlans.filter(plan => ids.includes(plan.cameraPlan.physicalDeviceIdentifier)))
  }),
  below('GET', `${plans}/`, ({ url }) =>
    account(demoCameraPlans.find(plan => plan.cameraPlan.physicalDeviceIdentifier === lastPart(url))),
  ),
  exact('GET', basic, () => json(demoAvailablePlans)),
  below('GET', `${basic}/`, ({ url }) => json(demoAvailablePlans.find(plan => String(plan.id) === lastPart(url)))),
  exact('GET', '/api/v2/subscription-management/price', ({ url: { searchParams } }) => {
    // A missing parameter becomes 0, since Number(null) is 0. There is no quote for plan 0, so a
    // request without a plan is answered as unsupported.
    const numberOf = (key: string) => Number(searchParams.get(`CameraSubscription.${key}`))
    return account(getDemoPlanChangePrice(numberOf('TargetBasicSubscriptionId'), numberOf('Duration')))
  }),
  exact('PUT', '/api/v1/subscription-management/camera-subscriptions/events-participation', () => json([])),
  exact('GET', '/api/v2/subscription-management/camera-subscriptions/low-number-of-remaining-photos', done),
]

/**
 * A function declaration, since the table above calls it before this line is reached. The same
 * goes for the next function.
 */
function exact(method: string, path: string, answer: Answer): DemoServerEndpoint {
  return { method, path, isPrefix: false, answer }
}

/**
 * The path should end with a slash. Otherwise the prefix would also match longer names at the same
 * level, such as "markers" for "marker".
 */
function below(method: string, path: string, answer: Answer): DemoServerEndpoint {
  return { method, path, isPrefix: true, answer }
}

/**
 * Undefined data gives no response at all, so a lookup with find that has no match turns into an
 * unsupported request without a check in each answer. Other empty values are real data: null, 0
 * and an empty list are sent with the given status.
 */
function json(data: unknown, status = 200): CloudResponse | undefined {
  if (data === undefined) return undefined
  return { status, headers: new Headers({ 'Content-Type': 'application/json' }), text: JSON.stringify(data) }
}

/**
 * Creates a response about the account or devices. Shifts its dates so that the latest sync of a camera was less than a
 * day ago.
 */
const account = (data: unknown) =>
  data === undefined ? undefined : json(shiftDatesToToday(data, mostRecentDemoDeviceSyncTimeMs))

/**
 * Measures from the newest photo or video instead of the latest sync. It has no check for
 * undefined as account does, so callers pass null if there is no photo.
 */
const photos = (data: unknown) => json(shiftDatesToToday(data, latestDemoMediaTimeMs))

/**
 * Success without content, for requests whose effect the demo ignores or has already applied. It
 * takes no arguments, so it can be used directly as an answer.
 */
function done(): CloudResponse {
  return { status: 204, headers: new Headers(), text: '' }
}

/** Returns the records of the requested devices. If the request contains an empty list, it asks for all devices. */
function ofRequestedDevices<T extends { physicalDeviceIdentifier: string }>(
  records: readonly T[],
  ids: readonly string[],
) {
  // Keeps the order of the records, not that of the IDs. Unknown IDs match nothing, so a list with
  // only such IDs gives an empty result instead of all records.
  return ids.length === 0 ? records : records.filter(record => ids.includes(record.physicalDeviceIdentifier))
}

function isTrashRequest(body: unknown): boolean {
  // Only a literal true counts. A missing body or field means the normal gallery.
  return (body as { isTrashed?: boolean } | undefined)?.isTrashed === true
}

/**
 * Missing and null both mean 0. The gallery request returns everything after the skipped records,
 * without a page size: skipping 3 of 8 gives the last 5, and skipping 8 gives an empty list.
 */
const skipCountInBody = (body: unknown): number => (body as { skipCount?: number | null } | undefined)?.skipCount ?? 0

function deviceIdsInBody(body: unknown): readonly string[] {
  // The key is singular but holds a list. A missing body, field or list becomes an empty list,
  // which means all devices for the gallery but no devices for the photo counts per device.
  return (body as { physicalDeviceIdentifier?: readonly string[] | null } | undefined)?.physicalDeviceIdentifier ?? []
}

function valuesInQuery({ url }: CloudRequest, key: string): readonly string[] {
  // Collects each occurrence of a repeated key. The brackets belong to the key, so callers must
  // include them. A missing key gives an empty list.
  return url.searchParams.getAll(key)
}

function lastPart({ pathname }: URL): string | undefined {
  // For .../marker/Stands_1 this is "Stands_1". A path that ends with a slash gives an empty text,
  // which matches no record.
  return pathname.split('/').at(-1)
}

function removesDevice(body: unknown): boolean {
  // The body must be an array. Only its first action is checked, and an empty array counts as no
  // removal. If a camera is to be removed, the sync request is answered as unsupported, so the app
  // gets an error instead of a success that the demo wouldn't carry out.
  const [first] = body as readonly { actionType: string }[]
  return first?.actionType === 'Removed'
}
