import { afterAll, beforeEach, expect, it, vi } from 'vitest'
import type { ApiCall } from '../src/cloud/api_call'
import { getCameras } from '../src/cloud/api_calls/devices'
import { repayArrears } from '../src/cloud/api_calls/payment_cards'
import { requestOnDemand } from '../src/cloud/api_calls/photo_or_video_requests'
import { addBundlePlan, addCameraPlan } from '../src/cloud/api_calls/plan_changes'
import { login } from '../src/cloud/api_calls/session'
import { HttpClient } from '../src/cloud/http_client'
import { accounts, password } from './accounts'
import { startCloud } from './start_cloud'

const cloud = await startCloud()
afterAll(cloud.stop)
const client = new HttpClient(() => cloud.url)
const paymentCardId = 'card'
const deviceNames = ['Cabin Trail', 'Beaver Pond'] as const
let devices: readonly string[]

beforeEach(async () => {
  await cloud.control('POST', 'reset')
  const { email } = accounts.cabin
  await cloud.control('PUT', 'wallet', { email, arrears: 8, cards: [{ cardId: paymentCardId }] })
  await cloud.control('PUT', 'bank-paused', true)
  client.accessToken = undefined
  client.accessToken = (await client.send(login(email, password))).accessToken
  const cameras = await client.send(getCameras())
  devices = deviceNames.flatMap(each => cameras.find(({ name }) => name === each)?.physicalDeviceIdentifier ?? [])
})

// Browsers send a request again if its connection breaks while the bank is charging the card.
it.each<[string, (device: string) => ApiCall<unknown>]>([
  ['a plan', device => addCameraPlan({ basicSubscriptionId: 3, physicalDeviceIdentifier: device, paymentCardId })],
  [
    'live view minutes',
    device =>
      addCameraPlan({
        ...{ basicSubscriptionId: 2, physicalDeviceIdentifier: device, paymentCardId, duration: 1 },
        liveViewSeconds: 10_800,
      }),
  ],
  [
    'a bundle',
    () => addBundlePlan({ basicSubscriptionId: 4, physicalDeviceIdentifiers: devices, paymentCardId, promoCodes: [] }),
  ],
  ['an unpaid bill', () => repayArrears(paymentCardId)],
  ['a single video', device => requestOnDemand(device, 'video', true)],
])('charges %s once if the same request arrives twice at the same time', async (_, createApiCall) => {
  const apiCall = createApiCall(devices[0] ?? '')
  const responses = Promise.allSettled([client.send(apiCall), client.send(apiCall)])
  await vi.waitFor(async () => {
    const requests: string[] = await (await cloud.control('GET', 'requests')).json()
    expect(requests.filter(request => request === `${apiCall.method} ${apiCall.path}`)).toHaveLength(2)
  })
  await cloud.control('PUT', 'bank-paused', false)
  const [first] = await responses
  expect(first.status).toBe('fulfilled')
  expect(await (await cloud.control('GET', 'charges')).json()).toHaveLength(1)
})
