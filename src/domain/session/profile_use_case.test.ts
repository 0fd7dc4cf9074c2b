import { BehaviorSubject } from 'rxjs'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { CloudProvider } from '../../cloud/cloud_provider'
import { waitMilliseconds } from '../../utils/wait_milliseconds'
import { ProfileUseCase } from './profile_use_case'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

it.each([
  ['load', 'GET'],
  ['save', 'PATCH'],
])('keeps both changes of the profile if the second one is made while the first one can’t %s it', async (_, stuck) => {
  let saved = { name: 'Jo', lastName: 'Hill', mobilePhone: '1' }
  let isConnected = false
  vi.stubGlobal('fetch', async (_: URL, { method, body }: RequestInit) => {
    if (method === stuck && !isConnected) throw new TypeError('Failed to fetch')
    if (method === 'PATCH') saved = JSON.parse(String(body))
    const response = Response.json(saved)
    await waitMilliseconds(100)
    return response
  })
  const profiles = new ProfileUseCase(new CloudProvider([]), { current: new BehaviorSubject(undefined) })
  const changes = [profiles.updateProfile({ name: 'Joanna' })]
  await vi.advanceTimersByTimeAsync(200)
  changes.push(profiles.updateProfile({ mobilePhone: '2' }))
  await vi.advanceTimersByTimeAsync(100)
  isConnected = true
  await vi.advanceTimersByTimeAsync(30_000)
  await Promise.all(changes)
  expect(saved).toEqual({ name: 'Joanna', lastName: 'Hill', mobilePhone: '2' })
})
