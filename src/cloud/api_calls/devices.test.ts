/*
 * Checks the requests that API calls produce and how their responses are read, without a network.
 * A stubbed `fetch` gives one prepared answer to a real `HttpClient`, so serializers, paths,
 * schemas and error handling run together. The first test compares requests with a table, the
 * others look at parsed answers and failures.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { ApiCall } from '../api_call'
import { HttpClient } from '../http_client'
import { removeDevicesFromGroup, setGroupsOrder } from './camera_groups'
import { setDeviceSettings, setSettingsOfMultipleDevices } from './device_settings'
import { getCameraById, getCameraStates, getIssues, getOnboardDate, syncDevice } from './devices'
import { requestOnDemand } from './photo_or_video_requests'
import { getCamerasPlan } from './plans'
import { acceptShare, setAccessRights } from './sharing'

/**
 * Shared by all tests and never cleared, so its list of calls grows from test to test.
 */
const fetched = vi.fn<typeof fetch>()

beforeEach(() => vi.stubGlobal('fetch', fetched))
afterEach(() => vi.unstubAllGlobals())

/**
 * Sends a call and returns both what reached `fetch` and what was read from the answer. The answer
 * is queued for a single `fetch`, so calls must be sent one after another.
 */
async function send<T>(apiCall: ApiCall<T>, answer = '[]', status = 200): Promise<{ request: unknown[]; answer: T }> {
  fetched.mockResolvedValueOnce(new Response(answer, { status }))
  const read = await new HttpClient(() => 'https://cloud.test').send(apiCall)
  // The last call is the one just made, whatever earlier tests have sent.
  const [url, init] = fetched.mock.lastCall ?? []
  // Decoding lets the table show brackets in queries as they are, and the common start of the
  // address is cut off.
  const address = decodeURIComponent(String(url)).replace('https://cloud.test/api/', '')
  return { request: [init?.method, address, init?.body], answer: read }
}

const devices = 'device-management'
const twoUsers = ['a@x.com', 'b@x.com']

// Each row has a call, its method, its address after `/api/` and, if there is one, its body.
// Bodies are compared as text, so the order of keys matters. Some rows pin down conversions: an
// angle of -90 is sent as 270, missing sync fields become null, and `force` stays false for a
// photo even when true is passed.
it.each<[ApiCall<unknown>, string, string, string?]>([
  [
    getCameraStates(['a', 'b']),
    'GET',
    `v2/${devices}/devices/state?physicalDeviceIdentifier[]=a&physicalDeviceIdentifier[]=b`,
  ],
  [
    getCamerasPlan(['a'], false),
    'GET',
    'v4/subscription-management/camera-subscriptions?physicalDeviceIdentifiers[]=a&includeReactivations=false',
  ],
  [getCamerasPlan(['a']), 'GET', 'v4/subscription-management/camera-subscriptions?physicalDeviceIdentifiers[]=a'],
  [removeDevicesFromGroup(12, ['x']), 'DELETE', `v1/${devices}/group/12/devices`, '["x"]'],
  [setGroupsOrder([]), 'POST', `v1/${devices}/group/ordered-groups`, '[]'],
  [
    setGroupsOrder([7, 4]),
    'POST',
    `v1/${devices}/group/ordered-groups`,
    '[{"groupId":7,"orderId":0},{"groupId":4,"orderId":1}]',
  ],
  [acceptShare('a'), 'PATCH', `v1/${devices}/share/accept?physicalDeviceIdentifier=a`],
  [
    setAccessRights(twoUsers, new Map([['300_1', 'viewOnly']])),
    'POST',
    `v1/${devices}/share/access/rights`,
    '{"usersToShareAccessRights":["a@x.com","b@x.com"],"devicesToShareAccessRights":[{"physicalDeviceIdentifier":"300_1","accessRights":"ViewOnly"}]}',
  ],
  [
    setDeviceSettings('300_1', { settings: { dvrMode: true }, isThere: () => true }, 5),
    'PUT',
    `v1/${devices}/devices/300_1/settings`,
    '{"settings":{"dvrMode":true},"status":"Pending","timestamp":5}',
  ],
  [
    setSettingsOfMultipleDevices(new Map([['300_1', { settings: { dvrMode: true }, isThere: () => true }]]), 5),
    'PUT',
    `v2/${devices}/devices/settings`,
    '{"300_1":{"settings":{"dvrMode":true},"status":"Pending","timestamp":5}}',
  ],
  [
    syncDevice([
      { physicalDeviceIdentifier: '300_1', actionHappenedMs: 5, actionType: 'rotated', syncContent: { angle: -90 } },
      { physicalDeviceIdentifier: '300_1', actionHappenedMs: 6, actionType: 'removed' },
    ]),
    'PUT',
    `v1/${devices}/devices/sync`,
    '[{"physicalDeviceIdentifier":"300_1","actionHappenedUnixTime":5,"actionType":"Rotated","syncContent":{"longitude":null,"latitude":null,"angle":270,"name":null,"timezone":null}},{"physicalDeviceIdentifier":"300_1","actionHappenedUnixTime":6,"actionType":"Removed","syncContent":null}]',
  ],
  [requestOnDemand('a', 'photo', true), 'POST', `v1/${devices}/iot/a/ondemand`, '{"type":"Photo","force":false}'],
  [
    requestOnDemand('a', 'videoZone3', true),
    'POST',
    `v1/${devices}/iot/a/ondemand`,
    '{"type":"VideoZone3","force":true}',
  ],
])('%#: sends the request in the server’s format', async (apiCall, ...request) => {
  // Rows without a body have two entries and are padded with undefined to match the three parts of
  // a request. Rows with a body get a fourth entry, which is cut off.
  expect((await send(apiCall)).request).toEqual([...request, undefined].slice(0, 3))
})

it('reads plain and quoted strings', async () => {
  expect((await send(getIssues('a', 'firmware'), '"NewFwAvailable"')).answer).toBe('newFwAvailable')
  // Without quotes this isn't valid JSON, yet it must be read like the quoted form.
  expect((await send(getIssues('a', 'firmware'), 'NoIssues')).answer).toBe('noIssues')
  // A value that the enum doesn't know becomes "unknown" instead of failing the call.
  expect((await send(getIssues('a', 'firmware'), '"Bored"')).answer).toBe('unknown')
  expect((await send(getOnboardDate(9), '"2024-05-01T10:30:00"')).answer).toBe('2024-05-01T10:30:00')
})

it('tells a device that the user doesn’t have from one that can’t be loaded', async () => {
  const load = async (status: number, body: unknown) =>
    (await send(getCameraById('a'), JSON.stringify(body), status)).answer
  // An empty list has no first device, which gives undefined.
  expect(await load(200, [])).toBeUndefined()
  expect(await load(404, { code: 'DeviceDoesNotExist' })).toBeUndefined()
  // The code is also found inside a list of errors, not just at the top level.
  expect(await load(403, { errors: [{ code: 'UserDoesNotHavePermissionToDevice' }] })).toBeUndefined()
  await expect(load(400, { code: 'InvalidValue' })).rejects.toMatchObject({ kind: 'refused' })
  // A 404 without a known code says nothing about the device, so it must not look like a deleted
  // one.
  await expect(load(404, 'Not found')).rejects.toMatchObject({ kind: 'outage' })
  await expect(load(200, [{ name: 7 }])).rejects.toMatchObject({ kind: 'unreadable' })
})
