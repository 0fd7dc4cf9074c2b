import { afterAll, beforeEach, describe, expect, it } from 'vitest'
import type { ApiCall } from '../src/cloud/api_call'
import * as groups from '../src/cloud/api_calls/camera_groups'
import { setDeviceSettings } from '../src/cloud/api_calls/device_settings'
import * as statusEvents from '../src/cloud/api_calls/device_status_changes'
import * as devices from '../src/cloud/api_calls/devices'
import * as feeders from '../src/cloud/api_calls/feeders'
import { firmwareUpdate } from '../src/cloud/api_calls/firmware_updates'
import * as gallery from '../src/cloud/api_calls/gallery'
import { startLiveView } from '../src/cloud/api_calls/live_view'
import { getMapConfiguration } from '../src/cloud/api_calls/map_configuration'
import { requestCloudFrontToken } from '../src/cloud/api_calls/media_token'
import * as photo_or_video_requests from '../src/cloud/api_calls/photo_or_video_requests'
import { addBundlePlan, addCameraPlan } from '../src/cloud/api_calls/plan_changes'
import { getCamerasPlan } from '../src/cloud/api_calls/plans'
import { getRainStation } from '../src/cloud/api_calls/rain_station'
import * as account from '../src/cloud/api_calls/session'
import * as sharing from '../src/cloud/api_calls/sharing'
import { HttpClient } from '../src/cloud/http_client'
import { type ReportedError, reportedErrorStream } from '../src/kernel/error_reporting'
import { unrestrictedGalleryFilter } from '../src/models/gallery/filter_model'
import { createGalleryFilterRequest, type GalleryPagination } from '../src/models/gallery/filter_request_model'
import { accounts, password } from './accounts'
import { apiKeys } from './api_keys'
import { startCloud } from './start_cloud'

// These tests send requests with the app's own code, so that they fail if the local cloud no longer matches the app.

const cloud = await startCloud()
afterAll(cloud.stop)

const client = new HttpClient(() => cloud.url)
const { control } = cloud

async function signIn({ email }: { email: string }) {
  client.accessToken = undefined
  const tokens = await client.send(account.login(email, password))
  client.accessToken = tokens.accessToken
  return tokens
}

const page = (requested: GalleryPagination) => createGalleryFilterRequest(unrestrictedGalleryFilter, requested)

beforeEach(async () => {
  await control('POST', 'reset')
  await signIn(accounts.ranch)
})

it('returns only data that the app can read', async () => {
  const unreadable: ReportedError[] = []
  const listening = reportedErrorStream.subscribe(fault => unreadable.push(fault))
  for (const who of [accounts.ranch, accounts.cabin, accounts.europe]) {
    await signIn(who)
    const all = await client.send(devices.getCameras())
    const ids = all.map(device => device.physicalDeviceIdentifier)
    const cloudIds = all.map(device => device.deviceId)
    const statuses = await client.send(devices.getCameraStatuses(ids))
    const feederStatuses = await client.send(feeders.getFeederStatuses(cloudIds))
    expect(statuses.cameraStatuses.length + statuses.pwsStatuses.length + feederStatuses.length).toBe(ids.length)
    await client.send(devices.getCameraStates(ids))
    await client.send(statusEvents.getActiveChangedEvents())
    await client.send(statusEvents.getChangedEvents())
    await client.send(devices.getOnboardDate(cloudIds[0] ?? 0))
    await client.send(feeders.getFeederStates(cloudIds))
    await client.send(getCamerasPlan(ids, true))
    await client.send(groups.getGroups())
    await client.send(sharing.getSharingStates())
    await client.send(sharing.getShareInvites())
    await client.send(gallery.getLatest())
    const media = await client.send(gallery.getImages(page({ takeCount: 2000 })))
    const count = await client.send(gallery.getMediaCount(page({})))
    expect(media).toHaveLength(Math.min(count ?? 0, 2000))
    expect(await client.send(gallery.getMediaById(media[0] ?? { imageGuid: '', deviceId: 0 }))).toBeDefined()
  }
  await client.send(account.getProfile())
  await client.send(account.getUserSettings())
  await client.send(account.getAppVersions())
  await client.send(getMapConfiguration())
  const day = Temporal.PlainDate.from('2026-03-01')
  const rain = await client.send(getRainStation({ point: { lat: 34.6, lon: -94.2 }, start: day, end: day }))
  expect(Object.values(rain).filter(inches => inches === undefined)).toEqual([])
  listening.unsubscribe()
  expect(unreadable).toEqual([])
})

describe('a device', () => {
  const idOf = async (name: string) =>
    (await client.send(devices.getCameras())).find(device => device.name === name)?.physicalDeviceIdentifier ?? ''
  const remove = (id: string) =>
    devices.syncDevice([{ physicalDeviceIdentifier: id, actionHappenedMs: 0, actionType: 'removed', syncContent: {} }])
  const card = { basicSubscriptionId: 4, paymentCardId: 'ranch-1' }

  const changes: Readonly<Record<string, (id: string) => ApiCall<unknown>>> = {
    'a setting': id => setDeviceSettings(id, { settings: {}, isThere: () => false }, 0),
    'a photo': id => photo_or_video_requests.requestOnDemand(id, 'photo', false),
    'a live view': id => startLiveView(id),
    'a formatted card': id => devices.formatSd(id),
    'a firmware update': id => firmwareUpdate(id),
    'a share': id => sharing.setAccessRights([accounts.cabin.email], new Map([[id, 'viewOnly']])),
    'a plan': id => addCameraPlan({ ...card, physicalDeviceIdentifier: id }),
    'a bundle': id => addBundlePlan({ ...card, physicalDeviceIdentifiers: [id], promoCodes: [] }),
  }

  it.each(Object.entries(changes))('refuses %s if it’s gone, or if the user may only view it', async (_, change) => {
    const gone = await idOf('Duck Pond')
    await client.send(remove(gone))
    await expect(client.send(change(gone))).rejects.toMatchObject({ status: 404, code: 'DeviceDoesNotExist' })
    const refusal = { status: 403, code: 'UserDoesNotHavePermissionToDevice' }
    await expect(client.send(change(await idOf('Mercer Hay Meadow')))).rejects.toMatchObject(refusal)
    expect(await (await control('GET', 'charges')).json()).toEqual([])
  })

  it('says which of several changes it refuses', async () => {
    const [own, shared] = [await idOf('Duck Pond'), await idOf('Mercer Hay Meadow')]
    const rename = (physicalDeviceIdentifier: string) =>
      ({
        physicalDeviceIdentifier,
        actionHappenedMs: 0,
        actionType: 'renamed',
        syncContent: { name: 'Blind' },
      }) as const
    expect(await client.send(devices.syncDevice([rename(own), rename(shared)]))).toMatchObject([
      { physicalDeviceIdentifier: shared, error: { code: 'UserDoesNotHavePermissionToDevice' } },
    ])
    expect(await idOf('Blind')).toBe(own)
  })

  it('continues with its bundle after a pause', async () => {
    const bundle = addBundlePlan({ ...card, physicalDeviceIdentifiers: [await idOf('Duck Pond')], promoCodes: [] })
    await client.send(bundle)
    await control('POST', 'devices/Duck%20Pond/pause')
    await client.send(bundle)
    expect(await (await control('GET', 'devices/Duck%20Pond/plan')).json()).toMatchObject({ status: 'Active' })
    expect(await (await control('GET', 'charges')).json()).toHaveLength(2)
  })

  it('takes no photos while its plan is paused, even for others who may change it', async () => {
    const id = await idOf('Mercer Pond')
    await control('POST', 'devices/Mercer%20Pond/pause')
    await expect(client.send(photo_or_video_requests.requestOnDemand(id, 'photo', false))).rejects.toMatchObject({
      code: 'PhotoOnDemandSubscriptionLimit',
    })
  })
})

describe('the gallery', () => {
  it.each([
    ['by number of items', {}, 'createdTime'],
    ['after the last item', { cursorBased: true }, 'createdTime'],
    ['after the last upload, with short URLs', { shortUrls: true }, 'uploadedTime'],
  ] as const)('loads chunks %s without gaps or duplicates', async (_, version, imageOrder) => {
    const whole = await client.send(gallery.getImages(page({ takeCount: 700, imageOrder }), version))
    const paged: typeof whole = []
    while (paged.length < 700) {
      const last = paged.at(-1)
      const next = {
        imageOrder,
        takeCount: 70,
        skipCount: paged.length,
        createdDateTime: last?.createdDateTime,
        uploadedDateTime: last?.uploadedTime,
      }
      paged.push(...(await client.send(gallery.getImages(page(next), version))))
    }
    expect(paged.map(({ imageGuid }) => imageGuid)).toEqual(whole.map(({ imageGuid }) => imageGuid))
  })

  it('receives a requested photo, which a reset removes', async () => {
    await control('PUT', 'pace', 5)
    const [camera] = await client.send(devices.getCameras())
    const id = camera?.physicalDeviceIdentifier ?? ''
    const before = await client.send(gallery.getMediaCount(page({})))
    await client.send(photo_or_video_requests.requestOnDemand(id, 'photo', false))
    const states = await client.send(devices.getCameraStates([id]))
    expect(states[0]?.deviceState?.onDemandState).toMatch(/^photo/)
    await expect.poll(() => client.send(gallery.getMediaCount(page({}), { ignoreCache: true }))).toBe((before ?? 0) + 1)
    const [newest] = await client.send(gallery.getImages(page({ takeCount: 1 })))
    expect(newest).toMatchObject({ isOnDemand: true, deviceId: camera?.deviceId })
    await control('POST', 'reset')
    await signIn(accounts.ranch)
    expect(await client.send(gallery.getMediaCount(page({})))).toBe(before)
  })
})

it('keeps the state of families separate from other local clouds, and clears it at a reset', async () => {
  const other = await startCloud()
  const hasFlag = async ({ url }: { url: string }) => {
    const response = await fetch(`${url}/flags/api/v1/flags/`, { headers: { 'X-Environment-Key': apiKeys.flagsKey } })
    return ((await response.json()) as { feature: { name: string } }[]).some(
      ({ feature }) => feature.name === 'user_log',
    )
  }
  await control('PUT', 'flags/user_log', true)
  expect([await hasFlag(cloud), await hasFlag(other)]).toEqual([true, false])
  await control('POST', 'reset')
  expect(await hasFlag(cloud)).toBe(false)
  other.stop()
})

describe('tokens', () => {
  it('expire, and can be refreshed only once', async () => {
    const { accessToken = '', refreshToken = '' } = await signIn(accounts.ranch)
    await control('POST', 'expire/access')
    await expect(client.send(account.getProfile())).rejects.toMatchObject({ status: 401 })
    const renewed = await client.send(account.refreshToken(accessToken, refreshToken))
    client.accessToken = renewed.accessToken
    expect(await client.send(account.getProfile())).toMatchObject({ email: accounts.ranch.email })
    await expect(client.send(account.refreshToken(accessToken, refreshToken))).rejects.toMatchObject({ status: 401 })
  })

  it('are forbidden after their session was revoked, including the refresh token', async () => {
    const { accessToken = '', refreshToken = '' } = await signIn(accounts.ranch)
    await control('POST', 'revoke')
    await expect(client.send(account.getProfile())).rejects.toMatchObject({ status: 403 })
    await expect(client.send(account.refreshToken(accessToken, refreshToken))).rejects.toMatchObject({ status: 403 })
    await signIn(accounts.ranch)
    await client.send(account.getProfile())
  })
})

describe('the media host', () => {
  const newest = async (shortUrls: boolean) => {
    const [item] = await client.send(gallery.getImages(page({ takeCount: 1 }), { shortUrls }))
    return item?.thumbnailUrls?.[0] ?? ''
  }

  it('serves signed links until they expire', async () => {
    const url = await newest(false)
    expect((await fetch(url)).status).toBe(200)
    expect((await fetch(url.replace('thumbnail', 'image'))).status).toBe(403)
    await control('POST', 'expire/link')
    expect((await fetch(url)).status).toBe(403)
  })

  it('serves short URLs only with the media token, and supports ranges', async () => {
    const url = `${cloud.mediaUrl}/${await newest(true)}`
    const { accessToken } = await client.send(requestCloudFrontToken())
    const get = (token: string | undefined, more = {}) =>
      fetch(url, { headers: { Authorization: `Bearer ${token}`, ...more } })
    expect((await fetch(url)).status).toBe(401)
    expect((await get(client.accessToken)).status).toBe(401)
    const whole = Buffer.from(await (await get(accessToken)).arrayBuffer())
    const part = await get(accessToken, { Range: 'bytes=10-19' })
    expect([part.status, part.headers.get('Content-Range')]).toEqual([206, `bytes 10-19/${whole.length}`])
    expect(Buffer.from(await part.arrayBuffer())).toEqual(whole.subarray(10, 20))
    await control('POST', 'expire/media')
    expect((await get(accessToken)).status).toBe(401)
  })
})
