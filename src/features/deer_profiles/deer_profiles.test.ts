import { expect, it, vi } from 'vitest'
import type { CloudProvider } from '../../cloud/cloud_provider'
import { HttpClient } from '../../cloud/http_client'
import {
  DeerDetailedProfile,
  DeerProfile,
  getEditableFieldsOfDeerProfile,
  serializeEditableDeerProfileFields,
} from '../../models/deer/deer_profile'
import { parseObjectWithSchema } from '../../models/json_schemas'
import { formatDeerProfileDate } from './deer_dates'
import { DeerProfileDraft, DeerProfileUseCase } from './deer_profile_use_case'
import { formatNumberAsInputText, isAllowedNumberInput, parseNumberInput } from './number_input'

const now = { wall: Temporal.PlainDateTime.from('2024-06-14T09:30:00'), isUtc: false }
const read = (json: object) =>
  parseObjectWithSchema(DeerDetailedProfile, { deerProfileId: 7.0, name: 'Crow', ...json }, 'deer')?.data

it('keeps dates as they were received when it sends them back', () => {
  const crow = read({ dateLastSeen: '2024-03-05T00:00:00Z', dateFirstSeen: '2023-11-02T21:15:00', estimatedAge: 3 })
  expect(crow?.dateLastSeen && formatDeerProfileDate(crow.dateLastSeen)).toBe('Mar\u00a05,\u00a02024')
  expect(
    serializeEditableDeerProfileFields({ ...getEditableFieldsOfDeerProfile(crow, now), name: 'Old Crow' }),
  ).toEqual({
    name: 'Old Crow',
    dateFirstSeen: '2023-11-02T21:15:00.000',
    dateLastSeen: '2024-03-05T00:00:00.000Z',
    estimatedAge: 3,
    estimatedScore: null,
    huntingProperty: '',
    summary: '',
    harvested: false,
    latitude: null,
    longitude: null,
  })
})

it('parses profiles with only a name or with invalid dates', () => {
  expect(read({})).toMatchObject({ deerProfileId: 7, harvested: false, huntingProperty: '' })
  expect(read({ dateLastSeen: 'last fall' })?.dateLastSeen).toBeUndefined()
  expect(parseObjectWithSchema(DeerProfile, { deerProfileId: 7 }, 'deer')).toBeUndefined()
})

it('accepts numbers with a comma or period', () => {
  expect(['2,5', '.5', '', ','].map(parseNumberInput)).toEqual([2.5, 0.5, undefined, undefined])
  expect(['1.2', '1.2.3', '-1', '3a'].map(isAllowedNumberInput)).toEqual([true, false, false, false])
  expect([5.0, 2.5, undefined].map(formatNumberAsInputText)).toEqual(['5', '2.5', ''])
})

/** A server that creates profiles, but whose responses to POST requests get lost. */
function setUp() {
  const profiles = [{ deerProfileId: 1, name: 'Crow' }]
  const sent: string[] = []
  vi.stubGlobal('fetch', async (url: URL, { method, body }: { method: string; body?: string }) => {
    sent.push(`${method} ${new URL(url).pathname.split('/').slice(3).join('/')}`)
    if (method === 'POST') {
      profiles.push({ deerProfileId: profiles.length + 1, name: JSON.parse(body ?? '').name })
      throw new TypeError('Failed to fetch')
    }
    return new Response(method === 'GET' ? JSON.stringify(profiles) : undefined, {
      status: method === 'GET' ? 200 : 204,
    })
  })
  const pictures = { forget: vi.fn() }
  const client = new HttpClient(() => 'http://cloud')
  const cloud = { send: client.send.bind(client), sendTogether: vi.fn() }
  return { profiles, sent, useCase: new DeerProfileUseCase(cloud, pictures, pictures) }
}

it('creates one profile if the first response is lost and the user saves again', async () => {
  const { profiles, sent, useCase } = setUp()
  const draft = new DeerProfileDraft()
  const data = { ...getEditableFieldsOfDeerProfile(undefined, now), name: 'Crow' }
  await expect(useCase.save(draft, data, 'keep')).rejects.toThrow()
  expect(await useCase.save(draft, data, 'keep')).toEqual({ id: 2, avatar: 'done' })
  expect(profiles).toHaveLength(2)
  expect(sent).toContain('PUT deer-profiles/2')
  vi.unstubAllGlobals()
  useCase.dispose()
})

/** A server with one profile, which another phone has just changed. */
function setUpShared({ isSentTwice = false } = {}) {
  const crow = read({ summary: 'By the creek', estimatedAge: 3 })
  const newCrow = read({ summary: 'Crosses the creek at dawn', estimatedAge: 3 })
  const profiles = [newCrow]
  const bodies: unknown[] = []
  const send = async ({ method, path, body }: { method: string; path: string; body?: unknown }) => {
    await new Promise(resolve => setTimeout(resolve))
    if (method === 'GET') return path.endsWith('/7') ? newCrow : [...profiles]
    if (method === 'DELETE')
      return profiles.splice(
        profiles.findIndex(deer => path.endsWith(`/${deer?.deerProfileId}`)),
        1,
      )
    bodies.push(body)
    if (method === 'POST') {
      if (isSentTwice) profiles.push(read({ deerProfileId: 9, name: 'Tines' }))
      return profiles.push(read({ deerProfileId: 8, name: 'Tines' })) && 8
    }
  }
  const pictures = { forget: vi.fn() }
  const cloud = {
    send: send as unknown as CloudProvider['send'],
    sendTogether: ((_, sendAll) => sendAll(cloud.send)) as CloudProvider['sendTogether'],
  }
  return { crow, profiles, bodies, useCase: new DeerProfileUseCase(cloud, pictures, pictures) }
}

it('keeps changes by another phone to fields that the user hasn’t edited', async () => {
  const { crow, bodies, useCase } = setUpShared()
  await useCase.save(
    new DeerProfileDraft(crow),
    { ...getEditableFieldsOfDeerProfile(crow, now), estimatedAge: 4 },
    'keep',
  )
  expect(bodies).toMatchObject([{ summary: 'Crosses the creek at dawn', estimatedAge: 4 }])
  useCase.dispose()
})

it('creates one profile if it is saved again while the first request is in flight', async () => {
  const { profiles, useCase } = setUpShared()
  const draft = new DeerProfileDraft()
  const data = { ...getEditableFieldsOfDeerProfile(undefined, now), name: 'Tines' }
  const saved = await Promise.all([useCase.save(draft, data, 'keep'), useCase.save(draft, data, 'keep')])
  expect(saved.map(({ id }) => id)).toEqual([8, 8])
  expect(profiles).toHaveLength(2)
  useCase.dispose()
})

it('removes the duplicate if the browser has sent the request twice', async () => {
  const { profiles, useCase } = setUpShared({ isSentTwice: true })
  await useCase.save(
    new DeerProfileDraft(),
    { ...getEditableFieldsOfDeerProfile(undefined, now), name: 'Tines' },
    'keep',
  )
  await vi.waitFor(() => expect(profiles.map(deer => deer?.deerProfileId)).toEqual([7, 8]))
  useCase.dispose()
})

it('updates the list after saving and deleting, before the server’s list arrives', async () => {
  const { useCase } = setUpShared()
  await useCase.profiles.load()
  const names = () => [useCase.profiles.value.status, ...(useCase.profiles.value.data ?? []).map(({ name }) => name)]
  await useCase.save(
    new DeerProfileDraft(),
    { ...getEditableFieldsOfDeerProfile(undefined, now), name: 'Tines' },
    'keep',
  )
  expect(names()).toEqual(['loading', 'Crow', 'Tines'])
  await useCase.remove(7)
  expect(names()).toEqual(['loading', 'Tines'])
  useCase.dispose()
})
