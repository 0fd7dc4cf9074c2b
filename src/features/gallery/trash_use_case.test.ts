/*
 * Checks what `TrashUseCase` does when photos have left the trash before its request arrives. Each
 * test describes a small server as a map from photo to place, runs an action and looks at the
 * result, which tells whether all photos ended up as wanted. The server changes that same map, so
 * tests can also read there what has happened. Requests pass through the real
 * `ReliableApiCallSender`, and a shared counter records them.
 */
import { BehaviorSubject } from 'rxjs'
import { beforeEach, expect, it } from 'vitest'
import type { ApiCall, ApiCallSender } from '../../cloud/api_call'
import type { ImageIdModel } from '../../cloud/api_calls/gallery'
import { ReliableApiCallSender } from '../../cloud/change_sender'
import { AppFailure } from '../../kernel/failure'
import type { GalleryPagination } from '../../models/gallery/filter_request_model'
import { type TrashAction, TrashUseCase } from './trash_use_case'

type Place = 'trash' | 'gallery' | 'gone'

let requestCount = 0
// The counter belongs to the whole module, so without this reset, requests of earlier tests would
// count towards the limit in a later one.
beforeEach(() => {
  requestCount = 0
})

const notFound = new AppFailure('refused', 'not found', { status: 404, code: 'ImageNotFound' })

/**
 * Counts back from a fixed moment, so a higher number means an older photo. ISO strings in UTC
 * sort like the times they stand for, which lets `loadTrash` compare them as text.
 */
const minutesAgo = (minutes: number) => new Date(Date.UTC(2026, 0, 1) - minutes * 60_000).toISOString()

/** A server that refuses a request if any of its photos isn't in the trash. */
function createServer(places: Record<string, Place>, refusal = notFound) {
  const sender = new ReliableApiCallSender({ hasNetwork: true, online: new BehaviorSubject(true) } as never)
  const handle = async ({ method, path, body }: ApiCall<unknown>) => {
    requestCount++
    // Such a request names no photos, so the server takes whatever is in the trash right now. It
    // doesn't look at exclusions.
    const isOfAll = path.endsWith('/all')
    const inTrash = Object.keys(places).filter(guid => places[guid] === 'trash')
    const named = isOfAll ? inTrash : (body as readonly ImageIdModel[]).map(({ imageGuid }) => imageGuid)
    // Checked before the loop below, so a refused request changes nothing. An empty trash is
    // refused too, which the last test relies on.
    if (named.length === 0 || named.some(guid => !inTrash.includes(guid))) throw refusal
    for (const guid of named) places[guid] = method === 'DELETE' ? 'gone' : 'gallery'
  }
  const send = (apiCall: ApiCall<void>) => sender.send(apiCall, handle as ApiCallSender, new AbortController().signal)
  // Only a photo that is gone gives undefined. This is how a restored photo can be told from a
  // deleted one, as neither is in the trash.
  const loadItem = async (guid: string) => {
    requestCount++
    return places[guid] === 'gone' ? undefined : {}
  }
  // Like the newer versions of the server's list, ignores `skipCount`.
  const loadTrash = async ({ takeCount, createdDateTime: last }: GalleryPagination) => {
    requestCount++
    const items = Object.keys(places).map((imageGuid, at) => ({ imageGuid, createdDateTime: minutesAgo(at) }))
    const inTrash = items.filter(({ imageGuid }) => places[imageGuid] === 'trash')
    // Strictly older than the last one seen, so a page doesn't repeat it: after `photo99`, the
    // next page starts at `photo100` if that is still in the trash.
    return inTrash.filter(({ createdDateTime }) => !last || createdDateTime < last).slice(0, takeCount)
  }
  return new TrashUseCase({ send } as never, { loadItem, loadTrash } as never)
}

// The columns are the title, the action, the places before and after, and the result. The result
// is about where photos end up, not who moved them: restoring photos that are already in the
// gallery gives true, but one that is gone gives false, even though the others are restored.
it.each<[string, TrashAction, Place[], Place[], boolean]>([
  ['restores the others if one is gone', 'restore', ['trash', 'gone', 'trash'], ['gallery', 'gone', 'gallery'], false],
  ['deletes the others if one was restored', 'remove', ['gallery', 'trash'], ['gallery', 'gone'], false],
  ['accepts that another phone has restored them', 'restore', ['gallery', 'gallery'], ['gallery', 'gallery'], true],
  ['accepts that another phone has deleted them', 'remove', ['gone'], ['gone'], true],
])('%s', async (_, action, before, after, areAsWanted) => {
  // Names the photos by position, `photo0`, `photo1` and so on. Objects keep such keys in the
  // order of insertion, so `Object.values` below lines up with `after`.
  const places = Object.fromEntries(before.map((place, at) => [`photo${at}`, place]))
  const images = Object.keys(places).map(imageGuid => ({ imageGuid, deviceId: 7 }))
  expect(await createServer(places).change(action, images)).toBe(areAsWanted)
  expect(Object.values(places)).toEqual(after)
})

it('restores the rest of a refused batch from the second page of the trash', async () => {
  const places = Object.fromEntries(Array.from({ length: 250 }, (_, at) => [`photo${at}`, 'trash' as Place]))
  // Makes the server refuse both photos together. `photo249` is the oldest, with 248 others before
  // it in the trash, so a shorter first page doesn't contain it.
  places.photo240 = 'gone'
  const images = ['photo240', 'photo249'].map(imageGuid => ({ imageGuid, deviceId: 7 }))
  expect(await createServer(places).change('restore', images)).toBe(false)
  expect(Object.keys(places).filter(guid => places[guid] === 'gallery')).toEqual(['photo249'])
})

// All 100 photos are already in the gallery, so the server refuses the batch, as it would a
// repeated request. A limit of 20 rules out asking for each photo separately.
it('needs few requests to find out that a batch was restored although the response was lost', async () => {
  const images = Array.from({ length: 100 }, (_, at) => ({ imageGuid: `photo${at}`, deviceId: 7 }))
  const places = Object.fromEntries(images.map(({ imageGuid }) => [imageGuid, 'gallery' as const]))
  expect(await createServer(places).change('restore', images)).toBe(true)
  expect(requestCount).toBeLessThan(20)
})

it('deletes the rest of a refused batch, also if the server sends no error code', async () => {
  const places: Record<string, Place> = { a: 'trash', b: 'gone' }
  const images = Object.keys(places).map(imageGuid => ({ imageGuid, deviceId: 7 }))
  // Differs from `notFound` in its kind and has no code, so only the status 404 is left to
  // recognise the refusal. The result is still true, since `b` is gone, just as deleting wants.
  const trash = createServer(places, new AppFailure('outage', 'not found', { status: 404 }))
  expect([await trash.change('remove', images), places]).toEqual([true, { a: 'gone', b: 'gone' }])
})

// The photo is never in the trash here, so the request for everything is refused. The expected
// result then depends only on whether its place matches the action: the gallery for restoring,
// gone for deleting.
it.each<[TrashAction, Place, boolean]>([
  ['restore', 'gone', false],
  ['restore', 'gallery', true],
  ['remove', 'gallery', false],
  ['remove', 'gone', true],
])('notices what has become of an empty trash: %s, now %s', async (action, place, areAsWanted) => {
  const trash = createServer({ photo: place })
  expect(await trash.changeAllBut(action, [], [{ imageGuid: 'photo', deviceId: 7 }])).toBe(areAsWanted)
})
