import { BehaviorSubject } from 'rxjs'
import { expect, it, vi } from 'vitest'
import { CloudProvider } from '../../cloud/cloud_provider'
import { ProfileUseCase } from './profile_use_case'

it('keeps a change of the profile that is still being retried when another field changes', async () => {
  vi.useFakeTimers()
  let saved = { name: 'Jo', lastName: 'Hill', mobilePhone: '1' }
  let isConnected = false
  vi.stubGlobal('fetch', async (_: URL, { method, body }: RequestInit) => {
    if (method === 'PATCH' && !isConnected) throw new TypeError('Failed to fetch')
    if (method === 'PATCH') saved = JSON.parse(String(body))
    return Response.json(saved)
  })
  const profiles = new ProfileUseCase(new CloudProvider([]), { current: new BehaviorSubject(undefined) })
  const changes = [profiles.updateProfile({ name: 'Joanna' })]
  await vi.advanceTimersByTimeAsync(100)
  changes.push(profiles.updateProfile({ mobilePhone: '2' }))
  await vi.advanceTimersByTimeAsync(100)
  isConnected = true
  await vi.advanceTimersByTimeAsync(30_000)
  await Promise.all(changes)
  expect(saved).toEqual({ name: 'Joanna', lastName: 'Hill', mobilePhone: '2' })
  vi.useRealTimers()
  vi.unstubAllGlobals()
})
