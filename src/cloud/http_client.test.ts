import { BehaviorSubject } from 'rxjs'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import * as z from 'zod/mini'
import { AppLogger } from '../diagnostics/app_logger'
import { AppConfig } from '../kernel/app_config'
import { AppNameAndVersion } from '../platform/app_name_and_version'
import { DeviceInfoManager } from '../platform/device_info'
import { buildApiPath, defineApiCall } from './api_call'
import { deleteAccount, login } from './api_calls/session'
import { CloudProvider } from './cloud_provider'
import { AppDeviceInfoInterceptor } from './device_info_interceptor'
import { CustomLogInterceptor } from './log_interceptor'

const fetchMock = vi.fn<typeof fetch>()
let cloud: CloudProvider

beforeEach(() => {
  vi.stubGlobal(
    'fetch',
    fetchMock.mockReset().mockImplementation(async () => new Response('{}')),
  )
  const packageInfo = new AppNameAndVersion('Quarrow Cam', '6.5.0', '7')
  cloud = new CloudProvider([
    new CustomLogInterceptor(),
    new AppDeviceInfoInterceptor(packageInfo, new DeviceInfoManager()),
  ])
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
  AppConfig.hostUrl = undefined
})

function lastRequest() {
  const [url, init = {}] = fetchMock.mock.lastCall ?? []
  const { pathname, search } = new URL(String(url))
  return { address: pathname + search, headers: new Headers(init.headers), body: init.body, method: init.method }
}

describe('a request', () => {
  it('repeats the name for each item of a list, omits missing values, and can have a body with DELETE', async () => {
    const query = { 'ids[]': ['a', 'b'], none: undefined, empty: [], off: false, zero: 0 }
    await cloud.send(defineApiCall('DELETE', '/api/things', { query, body: ['x'] }))
    expect(lastRequest()).toMatchObject({
      address: '/api/things?ids%5B%5D=a&ids%5B%5D=b&off=false&zero=0',
      body: '["x"]',
    })
    expect(lastRequest().headers.get('Content-Type')).toBe('application/json')
  })

  it.each(['../settings', 'a?b=c', 'a/b', '%2e%2e', 'x#y'])(
    'can’t reach another endpoint with %s in its path',
    async text => {
      await cloud.send(defineApiCall('GET', buildApiPath`/api/devices/${text}/settings`))
      const { address } = lastRequest()
      expect(address).toBe(`/api/devices/${encodeURIComponent(text)}/settings`)
      expect(address.split('/')).toHaveLength(5)
    },
  )

  it.each(['..', '.', ''])('refuses "%s" in its path', text => {
    expect(() => buildApiPath`/api/devices/${text}/settings`).toThrow()
  })

  it('succeeds with an empty response, also if the browser gives that a body', async () => {
    const empty = new Response(null, { status: 204 })
    Object.defineProperty(empty, 'body', { value: new Response('').body })
    fetchMock.mockResolvedValue(empty)
    await cloud.send(defineApiCall('POST', '/api/things'))
  })

  it('goes to the current host, and identifies the app', async () => {
    AppConfig.hostUrl = 'https://eu.test'
    cloud.main.accessToken = 'secret-token'
    await cloud.send(defineApiCall('GET', '/api/x'))
    expect(String(fetchMock.mock.lastCall?.[0])).toBe('https://eu.test/api/x')
    expect(Object.fromEntries(lastRequest().headers)).toMatchObject({
      authorization: 'Bearer secret-token',
      'x-client-platform': 'Android',
      'varnel-app-version': '6.5.0',
    })
  })

  it('forbids the browser to cache the response, which would survive a sign-out', async () => {
    await cloud.send(defineApiCall('GET', '/api/x'))
    expect(fetchMock.mock.lastCall?.[1]?.cache).toBe('no-store')
  })

  it('is sent in demo mode if it is for a third-party service', async () => {
    await cloud.setDemoMode(true)
    await cloud.send(defineApiCall('GET', '/places', { host: { baseUrl: () => 'https://places.example' } }))
    await cloud.setDemoMode(false)
    expect(lastRequest().address).toBe('/places')
  })

  it('sends no token to the region lookup, except to delete the account', async () => {
    cloud.main.accessToken = 'secret-token'
    await cloud.send(login('jo@x.com', 'pass'))
    expect(lastRequest().headers.has('Authorization')).toBe(false)
    await cloud.send(deleteAccount('jo@x.com', 'pass', cloud.main.accessToken))
    expect(lastRequest().headers.get('Authorization')).toBe('Bearer secret-token')
  })
})

it('repeats a read request when a lost connection is back, but waits for uploads, and some seconds for changes', async () => {
  const online = new BehaviorSubject(true)
  const connection = {
    online,
    lostRequests: false,
    hasNetwork: true,
    reportSlowResponse: () => {},
    reportData: () => {},
  }
  const thinCloud = new CloudProvider([], [], connection)
  const answers: (() => void)[] = []
  fetchMock.mockImplementation((_, { signal } = {}) => {
    return new Promise((resolve, reject) => {
      signal?.addEventListener('abort', () => reject(signal.reason))
      answers.push(() => resolve(new Response('{}')))
    })
  })
  const question = thinCloud.send(defineApiCall('GET', '/api/things'))
  const photo = thinCloud.send(defineApiCall('POST', '/api/photos', { body: new FormData() }))
  const feeding = thinCloud.send(defineApiCall('POST', '/api/feed'))
  await vi.waitFor(() => expect(answers).toHaveLength(3))
  const comeBack = () => {
    online.next(false)
    online.next(true)
  }
  comeBack()
  await new Promise(resolve => setTimeout(resolve))
  expect(answers).toHaveLength(3)
  connection.lostRequests = true
  comeBack()
  await vi.waitFor(() => expect(answers).toHaveLength(4))
  for (const answer of answers) answer()
  await Promise.all([question, photo, feeding])
  expect(fetchMock.mock.calls.map(([, init]) => init?.method)).toEqual(['GET', 'POST', 'POST', 'GET'])

  vi.useFakeTimers()
  const lostFeeding = expect(thinCloud.send(defineApiCall('POST', '/api/feed'))).rejects.toThrow('no answer')
  await vi.advanceTimersByTimeAsync(0)
  comeBack()
  await vi.advanceTimersByTimeAsync(5000)
  await lostFeeding
})

describe('a response', () => {
  const read = defineApiCall('GET', '/api/x', { responseSchema: z.object({ n: z.number() }) })

  it.each([
    [
      () => new Response('{"errors":[{"code":"NotAllowed"}]}', { status: 422 }),
      { kind: 'refused', status: 422, code: 'NotAllowed' },
    ],
    [() => new Response('InvalidValue', { status: 400 }), { kind: 'refused', status: 400, code: 'InvalidValue' }],
    [() => new Response('"UserNotFound"', { status: 404 }), { kind: 'refused', code: 'UserNotFound' }],
    [() => new Response('Not Found', { status: 404 }), { kind: 'outage', status: 404, code: undefined }],
    [() => new Response('{"n":"x"}'), { kind: 'unreadable' }],
    [() => new Response(null, { status: 204 }), { kind: 'unreadable' }],
    [() => Promise.reject(new TypeError('Failed to fetch')), { kind: 'unreachable' }],
  ])('that is an error, invalid or missing causes an AppFailure', async (answer, failure) => {
    fetchMock.mockImplementation(async () => answer())
    await expect(cloud.send(read)).rejects.toMatchObject(failure)
  })

  it.each([
    ['cancelled', (abort: AbortController) => abort.abort()],
    ['timedOut', () => {}],
  ])('that the caller no longer waits for causes the failure “%s”', async (kind, act) => {
    fetchMock.mockImplementation((_, init) => {
      const { signal } = init ?? {}
      if (signal?.aborted) return Promise.reject(signal.reason)
      return new Promise((_, reject) => signal?.addEventListener('abort', () => reject(signal.reason)))
    })
    const abort = new AbortController()
    const waiting = cloud.send({ ...read, idleTimeoutMs: 20 }, { signal: abort.signal })
    act(abort)
    await expect(waiting).rejects.toMatchObject({ kind })
  })
})

it('logs no passwords, tokens or keys', async () => {
  const lines: string[] = []
  vi.spyOn(AppLogger.logsStorage, 'append').mockImplementation(line => void lines.push(line))
  for (const method of ['debug', 'info', 'error'] as const) {
    vi.spyOn(console, method).mockImplementation(line => void lines.push(line))
  }
  cloud.main.accessToken = 'secret-token'
  fetchMock.mockImplementation(async () => new Response('{"secretKey":"secret-key","accessToken":"secret-token"}'))
  await cloud.send(login('jo@x.com', 'secret-pass'))
  await cloud.send(deleteAccount('jo@x.com', 'secret-pass', 'secret-token'))
  await cloud.send(defineApiCall('GET', '/api/v1/iot/liveview/100_1/state'))
  fetchMock.mockImplementation(async () => new Response('{"errors":[]}', { status: 500 }))
  await cloud
    .send(deleteAccount('jo@x.com', 'secret-pass', 'secret-token'))
    .catch(error => AppLogger.e('failed', error))
  expect(lines.length).toBeGreaterThan(14)
  expect(lines.join('\n')).not.toMatch(/secret-|jo@x\.com/)
})
