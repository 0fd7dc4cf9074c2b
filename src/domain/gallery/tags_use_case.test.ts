import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { CloudProvider } from '../../cloud/cloud_provider'
import { TagsUseCase } from './tags_use_case'

const photo = { imageGuid: 'a', deviceId: 1 }
/** The tags of the photo on the server. */
let saved: readonly string[]
/** The method of the next request that fails. */
let failing: string | undefined
let tags: TagsUseCase

beforeEach(() => {
  vi.useFakeTimers()
  saved = ['Buck', 'Mine', 'Theirs']
  failing = undefined
  vi.stubGlobal('fetch', async (url: URL, { method, body }: RequestInit) => {
    if (method === failing) {
      failing = undefined
      throw new TypeError('Failed to fetch')
    }
    const sent = body ? JSON.parse(String(body)) : undefined
    if (method === 'PATCH') saved = sent.tags.map(({ name }: { name: string }) => name)
    if (method === 'PUT') saved = [...saved, ...sent.tagNames]
    const item = { ...photo, imageUrls: [], imageTags: saved.map((name, tagId) => ({ name, tagId })) }
    return Response.json(url.pathname.includes('/images/') ? item : [])
  })
  tags = new TagsUseCase(new CloudProvider([]), { isOn: () => false })
})
afterEach(() => {
  tags.dispose()
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

const add = (name: string) => tags.addTags([photo], [name])
const remove = (name: string) => tags.removeTag(photo, name)

it.each([
  ['removing one is repeated', 'PATCH', () => [remove('Mine'), add('New')], ['Buck', 'Theirs', 'New']],
  ['adding one is repeated', 'PUT', () => [add('New'), remove('New')], ['Buck', 'Mine', 'Theirs']],
])('applies changes of a photo’s tags in order if %s', async (_, method, change, expected) => {
  failing = method
  const changes = change()
  await vi.advanceTimersByTimeAsync(30_000)
  await Promise.all(changes)
  expect(saved).toEqual(expected)
})
