/*
 * Tests the editor's bloc, its analytics, the saving of device details, the coordinate parser and
 * the place search without a server, a compass or a map. Mock functions stand in for the services,
 * and a Subject plays the phone's compass, so that a test can push headings and see whether anyone
 * still listens.
 */
import { Subject } from 'rxjs'
import { describe, expect, test, vi } from 'vitest'
import type { ApiCall } from '../../cloud/api_call'
import type { CloudProvider } from '../../cloud/cloud_provider'
import { DeviceDetailsChangeUseCase } from '../../domain/devices/device_details_change_use_case'
import type { LocalCamerasUseCase } from '../../domain/devices/stored_on_phone/local_cameras_use_case'
import { OptimisticList } from '../../kernel/optimistic_list'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import { EditLocationAnalytics } from './edit_location_analytics'
import { EditLocationBloc } from './edit_location_bloc'
import type { EditLocationArgumentsModel } from './map_routes'
import { looksLikeCoordinates, parseCoordinates } from './parse_coordinates'
import { PlaceSearchBloc } from './place_search_bloc'

const here = { lat: 34.65, lon: -94.18 }

/**
 * Builds a bloc for a camera with both steps, unless `argument` overrides this. `save` reports
 * that nothing is waiting, as if the server had accepted the change at once.
 */
function editor(argument: Partial<EditLocationArgumentsModel>) {
  const save = vi.fn(async () => ({ isWaiting: false }))
  const headings = new Subject<number>()
  const tick = vi.fn()
  const bloc = new EditLocationBloc(
    { cameraId: '608_1', deviceModel: 608, mode: 'editLocationAndDirection', ...argument },
    { save, headings, tick },
  )
  return { bloc, save, headings, tick }
}

describe('location editor', () => {
  test('saves the location first, then the direction as well, and goes back step by step', async () => {
    const { bloc, save } = editor({ rotateAngle: 90 })
    // Undefined means that another step follows and the page stays open.
    expect(await bloc.confirmLocation(here)).toBeUndefined()
    expect(save).toHaveBeenLastCalledWith({ coordinates: here })
    expect(bloc.step.value).toBe('editDirectionManual')
    // The array is evaluated from left to right, so the step is read between the two calls of
    // `back`.
    expect([bloc.back(), bloc.step.value, bloc.back()]).toEqual([true, 'editLocation', false])
    // 359.6 rounds to 360, which has to be saved as 0.
    bloc.turnTo(359.6)
    expect(await bloc.confirmDirection(here)).toEqual({ coordinates: here, angle: 0 })
  })

  test('keeps the location when only the direction is edited', async () => {
    const { bloc, save } = editor({ mode: 'editDirection' })
    bloc.turnTo(180.4)
    await bloc.confirmDirection(here)
    // Compares all calls, which also proves that no coordinates were sent: 180.4 becomes 180 and
    // is the only value.
    expect(save.mock.calls).toEqual([[{ angle: 180 }]])
    expect(bloc.back()).toBe(false)
  })

  test('skips the direction of feeders, and stays at the location step if the server refuses it', async () => {
    // This model counts as a feeder, so the location is already the final result.
    const feeder = editor({ deviceModel: 527 })
    expect(await feeder.bloc.confirmLocation(here)).toEqual({ coordinates: here })
    const { bloc, save } = editor({})
    // The bloc changes its step only after `save` has resolved, so a refusal leaves the step as it
    // was.
    save.mockRejectedValueOnce(new Error('refused'))
    await expect(bloc.confirmLocation(here)).rejects.toThrow()
    expect(bloc.step.value).toBe('editLocation')
  })

  test('follows the phone’s compass only while it is switched on, and vibrates once near each main direction', () => {
    const { bloc, headings, tick } = editor({ mode: 'editDirection' })
    // -90 wraps to 270 and ticks. 359 is within 2 degrees of north and ticks, and 1 is still near
    // north, so it doesn't. 3 is out of range and clears the memory, so the last 1 ticks again:
    // three in total.
    for (const heading of [-90, 359, 1, 3, 1]) bloc.turnTo(heading)
    expect(tick).toHaveBeenCalledTimes(3)
    bloc.setCompassMode(true)
    // The throttle lets the first heading through at once, so the test needs no timer. 450 wraps
    // to 90.
    headings.next(450)
    expect(bloc.heading.value).toBe(90)
    bloc.setCompassMode(false)
    // Shows that the bloc has unsubscribed and doesn't just ignore the headings.
    expect(headings.observed).toBe(false)
  })

  test('changes the device in the app’s list only after the server has accepted the location', async () => {
    const cameras = new OptimisticList<AppCameraModel>(({ id }) => id)
    cameras.add({ id: '608_1' } as AppCameraModel)
    const devices = { cameras } as unknown as LocalCamerasUseCase
    // The answers are used up in the order of the calls: first a reply that contains an error,
    // then a failed call, then empty replies.
    const send = vi
      .fn()
      .mockResolvedValueOnce([{ error: {} }])
      .mockRejectedValueOnce(new Error('The device can’t be reloaded'))
      .mockResolvedValue([])
    const useCase = new DeviceDetailsChangeUseCase({ send }, devices)
    await expect(useCase.save('608_1', { coordinates: here })).rejects.toThrow()
    expect(cameras.find('608_1')).toEqual({ id: '608_1' })
    await useCase.save('608_1', { coordinates: here, angle: 12 })
    // The coordinates end up as `lat` and `lon` on the device itself, and the angle as
    // `rotateAngle`.
    expect(cameras.find('608_1')).toEqual({ id: '608_1', ...here, rotateAngle: 12 })
  })
})

test('tracks a saved or refused direction with the events of the editor’s opener', () => {
  const [track, onStep] = [vi.fn(), vi.fn()]
  const device = { cameraId: '509_1', deviceModel: 509, imei: '1' } as const
  // During the setup, only `onStep` may be told. The comparison of all `track` calls below would
  // fail if this tracker had sent an event too.
  new EditLocationAnalytics({ track }, { ...device, mode: 'onBoard', onStep }).saved(true, 'editDirectionMagnetometer')
  expect(onStep.mock.calls).toEqual([['directionConfirmed', { 'Compass Type': 'Live', Action: 'Success' }]])
  new EditLocationAnalytics({ track }, { ...device, mode: 'editDirection' }).saved(false, 'editDirectionManual')
  const properties = { 'IMEI Number': '1', 'Device Type': '360 camera', Action: 'Failed' }
  expect(track.mock.calls).toEqual([['Edit Direction_Confirm', properties]])
})

describe('place search', () => {
  // The limits 90 and 180 are still valid, 91 and 181 aren't. In "91,5 10" the comma is a decimal
  // one, so the latitude is 91.5 and too large.
  test.each([
    ['45.5, -122.6', 'valid'],
    ['90, 180', 'valid'],
    ['45.5 -122.6', 'unparted'],
    ['91, 10', 'invalid'],
    ['10, 181', 'invalid'],
    ['45.5,', 'incomplete'],
    ['12.5', 'incomplete'],
    ['52,5200', 'incomplete'],
    ['52,52,', 'incomplete'],
    ['52,52; ', 'incomplete'],
    ['91,5 10', 'invalid'],
  ])('"%s" is %s', (text, kind) => {
    expect(looksLikeCoordinates(text)).toBe(true)
    expect(parseCoordinates(text).kind).toBe(kind)
  })

  // A comma can separate or be decimal. "52,13" is read as two numbers, not as 52.13, while the
  // space in "52,52 13,405" separates the numbers and makes both commas decimal.
  test.each([
    ['52,52 13,405', 52.52, 13.405],
    ['-52,52; -13,405', -52.52, -13.405],
    ['52,52, 13,405', 52.52, 13.405],
    ['52, 13,405', 52, 13.405],
    ['52,13', 52, 13],
    ['52, 13', 52, 13],
    ['52,13.405', 52, 13.405],
  ])('understands decimal commas: "%s"', (text, lat, lon) => {
    expect(looksLikeCoordinates(text)).toBe(true)
    expect(parseCoordinates(text)).toEqual({ kind: 'valid', point: { lat, lon } })
  })

  test('searches after a pause in typing', async () => {
    vi.useFakeTimers()
    // Returns the searched text as the id, so that the result shows which text was sent.
    const send = async ({ query }: ApiCall<unknown>) => [{ id: query?.q }]
    const search = new PlaceSearchBloc({ send: send as CloudProvider['send'] }, () => here)
    // No time passes between the two texts, so only the last one may lead to a search. Nothing
    // happens at 299 ms, and the search is there at 300 ms.
    for (const text of ['Lon', 'London']) search.type(text)
    await vi.advanceTimersByTimeAsync(299)
    expect(search.state.value.kind).toBe('nothing')
    await vi.advanceTimersByTimeAsync(1)
    const { value } = search.state
    // Narrows the type for the next line and fails the test if no search has started.
    if (value.kind !== 'places') throw new Error('no search')
    expect(await value.places.load()).toMatchObject({ data: [{ id: 'London' }] })
    search.type('')
    expect(search.state.value.kind).toBe('nothing')
    search.dispose()
    vi.useRealTimers()
  })
})
