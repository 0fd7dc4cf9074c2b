/*
 * Tests the marker form, the line and path form, and the pure functions behind a marker draft,
 * using in-memory fakes for the server, the weather and photo URLs. `makeForm` connects a form to
 * fakes that log each request in `sent` and each upload in `uploads`. The fakes read the shared
 * variables when they are called, not when the form is created, so a test can change the outcome
 * between two saves of the same form. `beforeEach` resets those variables, so tests set them after
 * that and before the call they should affect.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import type { ApiCall } from '../../../cloud/api_call'
import { AppFailure } from '../../../kernel/failure'
import type { MapShape } from '../../../models/map_objects/map_shape'
import type { MarkerModel } from '../../../models/map_objects/marker_model'
import type { WeatherCurrentModel } from '../../../models/weather/weather_models'
import { MapShapeFormBloc } from './map_shape_form_bloc'
import {
  changeRainChartStartDay,
  createMarkerDraft,
  createMarkerFromDraft,
  findInvalidCoordinates,
  getRainChartMaxEndDate,
  type MarkerDraft,
  normalizeDecimalInput,
} from './marker_draft'
import {
  MapObjectChangedElsewhereError,
  MapObjectDeletedElsewhereError,
  MarkerFormBloc,
  MarkerPhotoUploadError,
} from './marker_form_bloc'

const here = { lat: 34.6, lon: -94.1 }
const image = (imageId: string) => ({
  imageId,
  awsKey: imageId,
  fileName: undefined,
  thumbnailPreSignedURL: undefined,
  imagePreSignedURL: undefined,
})
const photo = (name: string) => new File(['photo'], name, { type: 'image/jpeg' })

/**
 * It has five photos and no weather. Tests that remove one photo and add others count on these
 * five IDs and their order.
 */
const savedMarker: MarkerModel = {
  markerId: 'Harvests_1',
  name: 'Ten-pointer',
  color: 'ffff621b',
  fillColor: 'ffffffff',
  fillOpacity: 1,
  category: 'Harvests_BigGame_Buck',
  latitude: here.lat,
  longitude: here.lon,
  weatherInfo: undefined,
  rainStationInfo: undefined,
  advancedInfo: {
    observedDate: '2024-05-01T06:30:00',
    story: 'At first light.',
    estimatedAge: undefined,
    weight: undefined,
    quantity: 1,
    weaponUsed: undefined,
    imageInfo: ['a', 'b', 'c', 'd', 'e'].map(image),
  },
}

/**
 * Logs a marker before the fake decides whether to refuse it, so refused requests are included.
 */
let sent: MarkerModel[]
/**
 * Names of all attempted uploads, failed ones included. A name that appears twice was sent twice.
 */
let uploads: string[]
let failsFor: (name: string) => boolean
/**
 * Runs after the form has built the marker to send and before the response arrives, so a change
 * made here can't be part of that request.
 */
let duringSave: () => void
/** What another phone has done with the marker. */
let onOtherPhone: 'untouched' | 'deleted' | MarkerModel
let weather: () => Promise<WeatherCurrentModel>

const makeForm = (original?: MarkerModel) => {
  let change = 1
  const save = async (marker: MarkerModel) => {
    sent.push(marker)
    duringSave()
    // Only the old ID is refused. A retry with the newer version's ID, or as a new marker, goes
    // through, which lets a single setting cover both the conflict and the recovery.
    if (onOtherPhone !== 'untouched' && marker.markerId === savedMarker.markerId) {
      throw new AppFailure('refused', 'another phone was here', { status: 404 })
    }
    // The counter starts at 1 and goes up only when a save succeeds, so the first saved marker
    // gets `Harvests_2`.
    return { ...marker, markerId: `Harvests_${++change}` }
  }
  const send = async <T>({ body }: ApiCall<T>) => {
    const { name } = (body as FormData).get('Files') as File
    uploads.push(name)
    if (failsFor(name)) throw new AppFailure('outage', 'no room for photos')
    // The number counts all attempts so far, not successes: `one 1` is the first upload of the
    // test, and a photo that succeeds on the fourth attempt gets a 4.
    return [image(`${name} ${uploads.length}`)] as T
  }
  return new MarkerFormBloc(
    {
      cloud: { send },
      markers: {
        create: save,
        update: save,
        delete: async () => {},
        // Finding nothing after a refused save is what tells the form that the marker was deleted.
        findNewerVersion: async () => (typeof onOtherPhone === 'string' ? undefined : onOtherPhone),
      },
      weather: { getConditions: () => weather() },
    },
    original,
    original ? undefined : 'map',
    here,
  )
}
const idsSent = () => sent.at(-1)?.advancedInfo?.imageInfo.map(({ imageId }) => imageId)

beforeEach(() => {
  sent = []
  uploads = []
  failsFor = () => false
  duringSave = () => {}
  onOtherPhone = 'untouched'
  weather = async () => ({ tempF: 41 }) as WeatherCurrentModel
  // The form uses the URL of an added photo as its key, and assigns the uploaded image by that
  // key. Each photo therefore needs its own URL, or one upload would mark several photos as sent.
  let urlCount = 0
  vi.stubGlobal('URL', Object.assign(URL, { createObjectURL: () => `blob:${++urlCount}`, revokeObjectURL: () => {} }))
})
afterEach(() => vi.unstubAllGlobals())

describe('MarkerFormBloc', () => {
  it('keeps all photos while uploads fail and succeed during three saves', async () => {
    const form = makeForm(savedMarker)
    form.removePhoto('b')
    form.addPhotos([photo('one'), photo('two')])
    failsFor = name => name === 'two'
    // `newPhotos` counts the photos that were waiting when the save began, including any that then
    // fail. Here two were waiting and one failed, so the marker is saved with four old photos and
    // one new one.
    expect(await form.save()).toMatchObject({ newPhotos: 2, failedPhotos: 1 })
    expect(idsSent()).toEqual(['a', 'c', 'd', 'e', 'one 1'])

    form.change({ story: 'At first light, from the creek.' })
    expect(await form.save()).toMatchObject({ newPhotos: 1, failedPhotos: 1 })
    expect(idsSent()).toHaveLength(5)
    failsFor = () => false
    expect(await form.save()).toMatchObject({ newPhotos: 1, failedPhotos: 0 })
    // The first photo is sent once because its image stays in the draft, and later saves only pick
    // photos without an image.
    expect(uploads).toEqual(['one', 'two', 'two', 'two'])
    expect(idsSent()).toHaveLength(6)
    // Each save gives the marker a new ID.
    expect(sent.map(({ markerId }) => markerId)).toEqual(['Harvests_1', 'Harvests_2', 'Harvests_3'])
    expect(sent.at(-1)?.advancedInfo?.story).toBe('At first light, from the creek.')
    expect(form.hasChanges).toBe(false)
  })

  it('doesn’t create a new marker until all photos are uploaded, and uploads none twice', async () => {
    const form = makeForm()
    form.choose('harvests', 'buck')
    form.addPhotos([photo('one'), photo('two')])
    failsFor = name => name === 'two'
    await expect(form.save()).rejects.toBeInstanceOf(MarkerPhotoUploadError)
    // The upload error is thrown before the marker is created, so the server never receives a new
    // marker with missing photos.
    expect(sent).toEqual([])
    failsFor = () => false
    await form.save()
    expect(uploads).toEqual(['one', 'two', 'two'])
    // The user typed no name, so the marker gets that of its subtype. The temperature is there
    // because the save loads the weather itself instead of waiting for the typing delay.
    expect(sent[0]).toMatchObject({ name: 'Buck', category: 'Harvests_BigGame_Buck', weatherInfo: { temperature: 41 } })
  })

  it('sends one request for two taps, and keeps changes made during the request', async () => {
    const form = makeForm({ ...savedMarker, category: 'Harvests_BigGame_Caribou' })
    form.change({ story: 'At first light, from the creek.' })
    duringSave = () => form.change({ name: 'Eleven-pointer' })
    // Both calls get the promise of the same save, so the second tap sends nothing. The name
    // changed during the request stays in the draft as an unsaved change.
    const [saved] = await Promise.all([form.save(), form.save()])
    expect([saved.isEverythingSaved, form.draft.name, form.hasChanges]).toEqual([false, 'Eleven-pointer', true])
    // The app doesn't know this kind of marker, and sends it back to the server unchanged.
    expect(sent.map(({ category }) => category)).toEqual(['Harvests_BigGame_Caribou'])
  })

  it('stops uploading when the user cancels, and uploads the other photos during the next save', async () => {
    const form = makeForm()
    form.choose('harvests', 'buck')
    form.addPhotos([photo('one'), photo('two'), photo('three')])
    failsFor = name => {
      // The current upload is already in the log. The length is 2 at the first attempt for `two`,
      // which cancels, and 3 at the attempt during the next save, which succeeds.
      if (name !== 'two' || uploads.length > 2) return false
      // If this expectation fails, the form catches it as an upload error and `stopSaving` isn't
      // reached. The test then fails below, because the save isn't rejected as cancelled.
      expect(form.state.value.sending).toEqual({ photo: 2, of: 3 })
      form.stopSaving()
      return true
    }
    await expect(form.save()).rejects.toMatchObject({ kind: 'cancelled' })
    expect([sent, form.draft.photos.length, form.state.value.sending]).toEqual([[], 3, undefined])
    await form.save()
    expect(uploads).toEqual(['one', 'two', 'two', 'three'])
    expect(idsSent()).toHaveLength(3)
  })

  it('merges the user’s changes with those of another phone', async () => {
    const form = makeForm(savedMarker)
    form.change({ story: 'At first light, from the creek.' })
    form.removePhoto('b')
    form.addPhotos([photo('one')])
    const info = { ...savedMarker.advancedInfo, weight: 186, imageInfo: ['b', 'c', 'd', 'e', 'theirs'].map(image) }
    // The ID must differ from the old one: if the form finds the same ID again, it rethrows the
    // failure instead of merging.
    onOtherPhone = { ...savedMarker, markerId: 'Harvests_7', name: 'Old ten', advancedInfo: info } as MarkerModel
    await form.save()
    expect(sent.at(-1)).toMatchObject({
      markerId: 'Harvests_7',
      name: 'Old ten',
      advancedInfo: { story: 'At first light, from the creek.', weight: 186 },
    })
    // The other phone removed `a` and added `theirs`, while the user removed `b` and added `one`.
    // Both removals and both additions survive. The photo was uploaded before the refusal and
    // isn't sent again for the retry.
    expect(idsSent()).toEqual(['c', 'd', 'e', 'theirs', 'one 1'])
    expect([uploads, form.hasChanges]).toEqual([['one'], false])
  })

  it('can save a marker as a new one after another phone has deleted it', async () => {
    const form = makeForm(savedMarker)
    form.change({ story: 'At first light, from the creek.' })
    onOtherPhone = 'deleted'
    await expect(form.save()).rejects.toBeInstanceOf(MapObjectDeletedElsewhereError)
    expect(form.hasChanges).toBe(true)
    form.convertToNew()
    await form.save()
    // The draft survives the conversion, so name and category are those of the deleted marker, but
    // its ID is gone.
    expect(sent.at(-1)).toMatchObject({ markerId: '', name: 'Ten-pointer', category: 'Harvests_BigGame_Buck' })
  })

  it('saves without weather if that can’t be loaded', async () => {
    weather = () => Promise.reject(new AppFailure('outage', 'no weather'))
    const form = makeForm()
    form.choose('sightings', 'doe')
    await form.save()
    expect(sent[0]?.weatherInfo).toBeUndefined()
  })
})

it('finds out which of the typed coordinates is invalid', () => {
  const findInvalid = (lat: string, lon: string) => findInvalidCoordinates({ lat, lon })
  expect(findInvalid('95', '-94.1')).toEqual(['latitude'])
  // Longitude 180 is invalid while -180 is valid, so the same meridian can't be typed in two ways.
  expect(findInvalid('', '180')).toEqual(['latitude', 'longitude'])
  expect(findInvalid('-90', '-180')).toEqual([])
  expect([normalizeDecimalInput(' 34,65'), normalizeDecimalInput('34.6.5'), normalizeDecimalInput('abc')]).toEqual([
    '34.65',
    undefined,
    undefined,
  ])
})

it('removes the weather when an animal is changed into a gate', () => {
  const draft = {
    ...createMarkerDraft(here),
    type: 'harvests',
    subtype: 'buck',
    weather: { temperature: 41 },
  } as MarkerDraft
  // The gate's draft still contains the temperature. It's left out only when the marker is created
  // from the draft.
  const saved = [draft, { ...draft, type: 'propertyAttributes', subtype: 'gate' } as const].map(each =>
    createMarkerFromDraft(each, here),
  )
  expect(saved.map(({ weatherInfo }) => weatherInfo?.temperature)).toEqual([41, undefined])
})

it('limits the days of a rain station to a year and to the forecast', () => {
  const today = Temporal.PlainDate.from('2024-07-01')
  // The earlier of two limits applies: 15 days after today, or one day short of a year after the
  // start. For a start on 2024-06-10 the year would end on 2025-06-09, so the forecast limit of
  // 2024-07-16 wins.
  expect(getRainChartMaxEndDate('2024-06-10', today).toString()).toBe('2024-07-16')
  expect(getRainChartMaxEndDate('2022-06-10', today).toString()).toBe('2023-06-09')
  const range = { start: '2024-01-01', end: '2024-07-01' }
  expect(changeRainChartStartDay(range, '2024-06-10', today)).toEqual({ start: '2024-06-10', end: '2024-07-01' })
  // The old end is more than a year after the new start, so it moves back to 2023-06-09. In the
  // case above, the end is within the limit and stays.
  expect(changeRainChartStartDay(range, '2022-06-10', today)).toEqual({ start: '2022-06-10', end: '2023-06-09' })
})

it('requires a name for a recorded path, but gives a line a default name and the color of its kind', () => {
  const tools = { create: vi.fn(), update: vi.fn(), delete: vi.fn(), findNewerVersion: vi.fn() }
  const shape = [[here, { lat: 34.7, lon: -94.1 }]]
  const walk = new MapShapeFormBloc(tools, { shape, drawing: 'walk' })
  // A name of spaces only counts as missing.
  walk.change({ name: '  ' })
  expect(walk.isNameMissing).toBe(true)
  expect(walk.tool.color).toBe('ffeb3843')
  const line = new MapShapeFormBloc(tools, { shape, drawing: 'line' })
  line.change({ subtype: 'fence' })
  expect(line.isNameMissing).toBe(false)
  expect(line.tool).toMatchObject({ name: 'Line', category: 'MapTools_Line_Fence', color: 'ff9c27b0' })
})

it('merges changes to a line that another phone has renamed, and can save a deleted one as a new line', async () => {
  const fence = { name: 'Fence', markerId: 'MapTools_1', category: 'MapTools_Line_Fence', shape: [[here, here]] }
  const savedLine = { ...fence, color: 'ff9c27b0', mapToolCategory: 'other' } as unknown as MapShape
  const rejectAsNotFound = () => Promise.reject(new AppFailure('refused', 'another phone was here', { status: 404 }))
  // Refuses only the old ID, so the repeated save with `MapTools_2` succeeds and returns the
  // merged line.
  const update = vi.fn(async (tool: MapShape) => (tool.markerId === 'MapTools_1' ? rejectAsNotFound() : tool))
  const create = vi.fn(async (tool: MapShape) => tool)
  let newerVersion: MapShape | undefined = { ...savedLine, markerId: 'MapTools_2', name: 'North fence' }
  const tools = { create, update, delete: vi.fn(), findNewerVersion: async () => newerVersion }
  const form = new MapShapeFormBloc(tools, savedLine)
  form.change({ story: 'Two posts are loose.' })
  expect(await form.save()).toMatchObject({
    markerId: 'MapTools_2',
    name: 'North fence',
    advancedInfo: { story: 'Two posts are loose.' },
  })

  // The fake reads this variable at each call, so from here on the line counts as deleted rather
  // than renamed.
  newerVersion = undefined
  const secondForm = new MapShapeFormBloc(tools, savedLine)
  secondForm.change({ story: 'Two posts are loose.' })
  await expect(secondForm.save()).rejects.toBeInstanceOf(MapObjectDeletedElsewhereError)
  secondForm.convertToNew()
  await secondForm.save()
  expect(create).toHaveBeenCalledOnce()
  expect(create.mock.calls[0]?.[0]).toMatchObject({ markerId: '', name: 'Fence' })
})

it('shows the changes of another phone before deleting a line, and accepts that it is already deleted', async () => {
  const rejectAsNotFound = () => Promise.reject(new AppFailure('refused', 'another phone was here', { status: 404 }))
  const savedLine = {
    name: 'Fence',
    markerId: 'MapTools_1',
    category: 'MapTools_Line_Fence',
    shape: [[here]],
  } as unknown
  let newerVersion: MapShape | undefined = { ...(savedLine as MapShape), markerId: 'MapTools_2', name: 'North fence' }
  const remove = vi.fn(async ({ markerId }: MapShape) => (markerId === 'MapTools_1' ? rejectAsNotFound() : undefined))
  const tools = { create: vi.fn(), update: vi.fn(), delete: remove, findNewerVersion: async () => newerVersion }
  const form = new MapShapeFormBloc(tools, savedLine as MapShape)
  // The first deletion is refused, and the form takes over the renamed version. Only a second
  // call, made with the new name visible in the draft, deletes it.
  await expect(form.delete()).rejects.toBeInstanceOf(MapObjectChangedElsewhereError)
  expect(form.draft.value.name).toBe('North fence')
  await form.delete()
  // The empty list holds earlier save attempts without a clear response. This form has never
  // saved, so there are none.
  expect(remove).toHaveBeenLastCalledWith(newerVersion, [])

  newerVersion = undefined
  // Has no expectation: the test passes if the promise resolves, although the server refuses the
  // deletion and no newer version exists.
  await new MapShapeFormBloc(tools, savedLine as MapShape).delete()
})
