/*
 * Sends real API calls through an `HttpClient` whose hook is the demo's interceptor, and checks
 * the parsed results against the demo's data. Time is fake, so the helper `send` has to move it
 * past the demo's delay while a request is pending. Global `fetch` is replaced by a mock that must
 * stay unused, which each test confirms at its end. Changed settings outlive a test, so tests that
 * change them start a new demo afterwards.
 */
import { existsSync } from 'node:fs'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { AppLogger } from '../../diagnostics/app_logger'
import * as faults from '../../kernel/error_reporting'
import { unrestrictedGalleryFilter } from '../../models/gallery/filter_model'
import { createGalleryFilterRequest } from '../../models/gallery/filter_request_model'
import { type ApiCall, defineApiCall } from '../api_call'
import { getGroups } from '../api_calls/camera_groups'
import { getDeviceSettings, setDeviceSettings } from '../api_calls/device_settings'
import { getActiveChangedEvents, getChangedEvents } from '../api_calls/device_status_changes'
import {
  formatSd,
  getCameraById,
  getCameraStates,
  getCameraStatuses,
  getCameras,
  getIssues,
  getOnboardDate,
} from '../api_calls/devices'
import { firmwareUpdate } from '../api_calls/firmware_updates'
import { getImages, getLatest, getMediaById, getMediaCount, getOnDemandColorization } from '../api_calls/gallery'
import { requestCloudFrontToken } from '../api_calls/media_token'
import { getCameraPlanById, getCamerasPlan } from '../api_calls/plans'
import { getRwsStatusHistory } from '../api_calls/remote_weather_station'
import { getAppVersions, getProfile, getUserSettings } from '../api_calls/session'
import { getShareInvites } from '../api_calls/sharing'
import { getSystemTags, getTagBoxes, getUserTags } from '../api_calls/tags_and_recognized_animals'
import { HttpClient } from '../http_client'
import { createDemoRequestInterceptor } from './demo_interceptor'

/**
 * The identifiers are written out instead of imported, so a change in the demo's data shows up
 * here as a failure.
 */
const southLevy = '300_300300300300300'
const quarrowCam = '301_301301301301301'
const both = [southLevy, quarrowCam]
/**
 * Items are addressed by the numeric `deviceId`, unlike most device requests, which use the
 * identifiers above. 31698 is QUARROW CAM.
 */
const doe = { imageGuid: 'ad96ca4b-d035-4496-b227-21c5c4ff188c', deviceId: 31698 }
const hogs = { imageGuid: '9ba9d141-0757-4f38-ad44-993b43fa5992', deviceId: 31698 }

const everything = createGalleryFilterRequest(unrestrictedGalleryFilter)
const ofSouthLevy = { ...everything, physicalDeviceIdentifier: [southLevy] }

const client = new HttpClient(() => 'https://cloud.test')
client.hooks.push(createDemoRequestInterceptor())

/**
 * Starts the request, then moves time forward by the half second that the demo takes to respond.
 * The inner `catch` only keeps a refusal from ending the wait early. The returned promise still
 * rejects, so tests can check the error.
 */
async function send<T>(apiCall: ApiCall<T>): Promise<T> {
  const answer = client.send(apiCall)
  await Promise.all([vi.advanceTimersByTimeAsync(500), answer.catch(() => undefined)])
  return answer
}

const network = vi.fn()

beforeEach(() => {
  vi.useFakeTimers()
  vi.stubGlobal('fetch', network)
  vi.spyOn(AppLogger, 'd').mockReturnValue()
})

afterEach(() => {
  // Holds for refused requests too: the demo must reject what it doesn't know instead of passing
  // it on to the network.
  expect(network).not.toHaveBeenCalled()
  vi.useRealTimers()
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

describe('the demo', () => {
  it('returns valid data for all main requests', async () => {
    // Watches for reported errors, so that the test also fails if a request returns a value but a
    // problem was reported on the way.
    const complaint = vi.spyOn(faults, 'reportError')
    const cameras = await send(getCameras())
    expect(cameras.map(camera => camera.name)).toEqual(['SOUTH LEVY', 'QUARROW CAM'])
    expect((await send(getCameraStatuses(both))).cameraStatuses.map(status => status.signalStrength)).toEqual([
      'excellent',
      'excellent',
    ])
    // Only QUARROW CAM has on-demand mode turned on, so the other camera is left out.
    expect(await send(getCameraStates(both))).toHaveLength(1)
    expect((await send(getCamerasPlan(both))).map(plan => plan.basicPlan?.name)).toEqual(['1000 Photos', 'Unlimited'])
    expect((await send(getGroups())).map(group => group.name)).toEqual(['Outdoors', 'Forest'])
    expect(await send(getShareInvites())).toHaveLength(1)
    // One entry for each event type in the demo's data, whereas the next request returns the two
    // devices with active events.
    expect(await send(getChangedEvents())).toHaveLength(12)
    expect(await send(getActiveChangedEvents())).toHaveLength(2)

    // The variants of the gallery requests must all lead to the same items.
    for (const version of [{}, { cursorBased: true }, { shortUrls: true }]) {
      expect(await send(getImages(everything, version))).toHaveLength(8)
      expect((await send(getLatest(version))).map(item => item.deviceId)).toEqual([31697, 31698])
    }
    expect(await send(getMediaCount(everything))).toBe(8)
    expect(await send(getSystemTags())).toHaveLength(43)
    expect(await send(getUserTags())).toHaveLength(6)

    expect((await send(getProfile())).email).toBe('casey.holt@example.com')
    expect((await send(getUserSettings())).isHeatMapAvailable).toBe(false)
    expect(await send(getAppVersions())).toEqual({})
    expect((await send(requestCloudFrontToken())).expiredUnixTime).toBeGreaterThan(Date.now())
    expect(complaint).not.toHaveBeenCalled()
  })

  it('has photos and syncs from the last day, and charges in the future', async () => {
    // The records are moved by whole days, rounded down. If the last sync was 10.4 days ago, they
    // move by 10 days and it becomes 0.4 days old, so it is neither in the future nor older than a
    // day.
    const dayMs = 86_400_000
    // Takes only the first of the latest photos and the sync of SOUTH LEVY. The other camera
    // synced almost seven days earlier, so it would fail the check. A missing sync time counts as
    // 0 and fails as well.
    const agesMs = [
      ...(await send(getLatest({}))).slice(0, 1).map(item => Date.now() - Date.parse(item.createdDateTime ?? '')),
      ...(await send(getCameraStatuses([southLevy]))).cameraStatuses.map(
        ({ lastSyncDateUnixTime = 0 }) => Date.now() - lastSyncDateUnixTime,
      ),
    ]
    expect(agesMs.map(age => age >= 0 && age < dayMs)).toEqual([true, true])
    const charges = (await send(getCamerasPlan(both))).map(({ cameraPlan }) => cameraPlan?.expirationDate ?? 0)
    // A plan without an expiration date counts as 0, which makes the smallest value fail.
    expect(Math.min(...charges)).toBeGreaterThan(Date.now())
  })

  it('allows on-demand photos after they are turned on', async () => {
    await send(setDeviceSettings(southLevy, { settings: { onDemandMode: true }, isThere: () => true }, 5))
    expect(await send(getCameraStates(both))).toHaveLength(2)
    // The result isn't needed: the call itself resets the settings that the client's existing
    // interceptor uses. It also restores them for the tests that follow.
    createDemoRequestInterceptor()
    expect(await send(getCameraStates(both))).toHaveLength(1)
  })

  it('contains all files that its data refers to', async () => {
    const items = await send(getImages(everything))
    const files = items.flatMap(item => [
      ...item.imageUrls,
      ...(item.thumbnailUrls ?? []),
      ...(item.colorizedImageUrls ?? []),
    ])
    // Paths are relative to the directory in which the tests run. Comparing the list of missing
    // files with an empty one makes a failure name them.
    expect(files.filter(file => file && !existsSync(`public/${file}`))).toEqual([])
  })

  it('returns the requested device', async () => {
    expect((await send(getCameraById(quarrowCam)))?.name).toBe('QUARROW CAM')
    expect((await send(getCameraStatuses([quarrowCam]))).cameraStatuses).toHaveLength(1)
    expect((await send(getCameraPlanById(quarrowCam, false))).cameraPlan?.physicalDeviceIdentifier).toBe(quarrowCam)
    // This camera is only offered in an invitation, so it has no plan. The result is an empty list
    // and not an error.
    expect(await send(getCamerasPlan(['309_309309309309777']))).toEqual([])
    // Two of the eight items belong to this camera. The count below must apply the same filter.
    expect(await send(getImages(ofSouthLevy))).toHaveLength(2)
    expect(await send(getMediaCount(ofSouthLevy))).toBe(2)
    expect(await send(getIssues(quarrowCam, 'firmware'))).toBe('newFwAvailable')
    expect(await send(getIssues(southLevy, 'firmware'))).toBe('noIssues')
  })

  it.each([{}, { oldApi: true }, { shortUrls: true }])(
    'returns a single item and its detections, with %o',
    async version => {
      expect((await send(getMediaById(hogs, version)))?.imageTags).toHaveLength(2)
      // An unknown item gives `undefined`, unlike an unknown device in a plan request, which is
      // refused.
      expect(await send(getMediaById({ imageGuid: 'unknown', deviceId: 1 }, version))).toBeUndefined()
      const boxes = await send(getTagBoxes([doe, hogs, { imageGuid: 'photo360', deviceId: 31698 }], version))
      // Three items are requested, but the last one gets no entry at all, not even an empty list.
      expect(Object.keys(boxes)).toHaveLength(2)
      expect([boxes[doe.imageGuid]?.length, boxes[hogs.imageGuid]?.length]).toEqual([1, 2])
    },
  )

  // Each row comes close to a request that the demo supports but differs in one respect, such as
  // the method, the end of the path, the identifier or the body. Matching by the beginning of a
  // path alone would let some of them through.
  it.each([
    ['an unknown setup date', getOnboardDate(31697)],
    ['an unknown device', getCameraPlanById('1_1', false)],
    ['an unknown plan', defineApiCall('GET', '/api/v4/subscription-management/basic/camera-subscriptions/4')],
    ['another method', defineApiCall('DELETE', '/api/v2/device-management/devices')],
    ['a path that only starts like a known one', defineApiCall('GET', '/api/v1/user-management/user/')],
    ['a path below an item', getOnDemandColorization(hogs)],
    [
      'removing a device',
      defineApiCall('PUT', '/api/v1/device-management/devices/sync', { body: [{ actionType: 'Removed' }] }),
    ],
  ])('refuses %s', async (_, refused: ApiCall<unknown>) => {
    await expect(send(refused)).rejects.toMatchObject({ status: 500, code: 'NotSupportedInDemoMode' })
  })

  it('keeps changed settings until the next demo', async () => {
    // Sends a new request each time, so the value comes from the demo's stored settings and not
    // from an earlier response.
    const burst = async () => (await send(getDeviceSettings(southLevy)))?.values.get('photoBurst')
    await send(setDeviceSettings(southLevy, { settings: { photoBurst: 3 }, isThere: () => true }, 5))
    expect(await burst()).toBe(3)
    createDemoRequestInterceptor()
    // 1 is the value in the settings that the demo's cameras have in common.
    expect(await burst()).toBe(1)
  })

  // The granularity doesn't name the distance between readings: 'Minutes' gives one per hour, the
  // other two give one per day. The week runs from 2 to 8 May, which makes 7 readings. The 93
  // readings run from 1 May to 1 August, both included. Wind directions are absent for a single
  // day.
  it.each([
    ['a day', 'Minutes', 24, '2024-05-01T23:00:00.000+00:00', 0],
    ['a week, which starts a day later than requested', 'Hourly', 7, '2024-05-08T00:00:00.000+00:00', 7],
    ['three months', 'Weekly', 93, '2024-08-01T00:00:00.000+00:00', 93],
  ] as const)('generates the readings of a weather station for %s', async (_, granularity, count, last, directions) => {
    // Months count from zero in `Date.UTC`, so 4 is May. The end equals the start below, so the
    // number of readings depends on the granularity alone.
    const start = { epochMs: Date.UTC(2024, 4, 1), offsetMs: 0 }
    const history = await send(getRwsStatusHistory({ stationId: '420_1', start, end: start, granularity }))
    expect(history.humidity).toHaveLength(count)
    expect(history.temperature?.at(-1)?.startDate).toBe(last)
    // A wind reading can have one or two parts. The second is checked if there is one, otherwise
    // the first.
    expect(history.wind?.every(({ parts }) => (parts.at(1) ?? parts[0])?.value !== undefined)).toBe(true)
    expect(history.airPressure?.every(({ value = 0 }) => value >= 25.69 && value < 32.01)).toBe(true)
    expect(history.windDirection ?? []).toHaveLength(directions)
  })

  // There is nothing to compare: `send` rejects if the demo refuses a request, and that fails the
  // test.
  it('accepts changes without storing them', async () => {
    await send(formatSd(southLevy))
    await send(firmwareUpdate(quarrowCam))
  })

  it('responds after half a second, unless the request is aborted', async () => {
    const settled = vi.fn()
    // Bypasses the helper `send`, which would move time by the full half second at once. The steps
    // of 499 and 1 milliseconds pin down the exact moment.
    void client.send(getProfile()).finally(settled)
    await vi.advanceTimersByTimeAsync(499)
    expect(settled).not.toHaveBeenCalled()
    await vi.advanceTimersByTimeAsync(1)
    expect(settled).toHaveBeenCalled()

    const caller = new AbortController()
    const given = client.send(getProfile(), { signal: caller.signal })
    caller.abort()
    await expect(given).rejects.toMatchObject({ kind: 'cancelled' })
    // Time hasn't moved since the abort, so the abort itself ended the request. It must also clear
    // the timer of the delayed response.
    expect(vi.getTimerCount()).toBe(0)
  })
})
