/*
 * Tests how the phone's position is followed, replaced by a rough one, cleared and waited for.
 * `phone` builds the use case around a sensor with mocked methods, and the tests drive it by hand
 * through two subjects: one for positions and one for the app's life cycle state.
 */
import { BehaviorSubject, Subject } from 'rxjs'
import { expect, test, vi } from 'vitest'
import type { AppLifeCycleState } from '../../platform/life_cycle'
import { type PhoneLocation, PhoneLocationSensor } from '../../platform/phone_location_sensor'
import { LocationUseCase } from './location_use_case'

/**
 * The longitude is fixed, so distances depend on the latitude alone: 0.001 degrees are about 111
 * meters.
 */
const at = (lat: number, accuracy = 10): PhoneLocation => ({ lat, lon: -94, accuracy })

function phone({ isAllowed = true } = {}) {
  const sensor = new PhoneLocationSensor({} as Navigator)
  // A plain `Subject` doesn't replay, so a position sent before the use case has subscribed is
  // lost.
  const positions = new Subject<PhoneLocation>()
  vi.spyOn(sensor, 'isAllowed').mockResolvedValue(isAllowed)
  vi.spyOn(sensor, 'watch').mockReturnValue(positions)
  const state = new BehaviorSubject<AppLifeCycleState>('resumed')
  const track = vi.fn()
  return { sensor, positions, state, track, location: new LocationUseCase(sensor, { state }, { track }) }
}

test('follows the position only in the foreground, and ignores small movements', async () => {
  const { positions, state, location } = phone()
  const seen: number[] = []
  const following = location.watchPosition().subscribe(({ lat }) => seen.push(lat))
  // The permission is checked asynchronously before the sensor is watched, so the subscription
  // isn't there right away.
  await vi.waitFor(() => expect(positions.observed).toBe(true))
  // The phone moves about 3 and 7 meters away. Only moves of at least 5 meters are emitted.
  for (const lat of [34, 34.000027, 34.000063]) positions.next(at(lat))
  // Distances count from the last emitted position, not the last reported one. The third position
  // is only 4 meters from the skipped second, but 7 from the first.
  expect(seen).toEqual([34, 34.000063])
  state.next('paused')
  expect(positions.observed).toBe(false)
  state.next('resumed')
  await vi.waitFor(() => expect(positions.observed).toBe(true))
  following.unsubscribe()
  expect(positions.observed).toBe(false)
  // Unsubscribing doesn't clear the last shown position.
  expect(location.location.value).toEqual(at(34.000063))
})

test('keeps the last exact position without GPS, while the phone may still be there and the app is open', async () => {
  const { sensor, positions, state, location } = phone()
  // Waits on each call, because a changed state or status makes the use case check the permission
  // and subscribe again.
  const shownAfter = async (position: PhoneLocation) => {
    await vi.waitFor(() => expect(positions.observed).toBe(true))
    positions.next(position)
    return location.location.value
  }
  const following = location.watchPosition().subscribe()
  expect(await shownAfter(at(34))).toEqual(at(34))
  // The cell tower is 890 meters away.
  const tower = at(34.008, 1400)
  // 890 meters lie within the tower's accuracy of 1400, so the phone may still be at the exact
  // position.
  expect(await shownAfter(tower)).toEqual(at(34))
  vi.spyOn(sensor, 'current').mockResolvedValue(tower)
  // The caller gets the position as measured, while the shown one still prefers the exact
  // position.
  expect(await location.getCurrentLocation()).toEqual(tower)
  expect(location.location.value).toEqual(at(34))

  // Too far away for the last exact position. From now on, that one is outdated.
  expect(await shownAfter(at(34.03, 1400))).toEqual(at(34.03, 1400))
  // The previous position was about 3.3 kilometers away, beyond its accuracy of 1400 meters, so
  // the exact one was forgotten. The tower that was ignored before is now shown.
  expect(await shownAfter(tower)).toEqual(tower)

  expect(await shownAfter(at(34))).toEqual(at(34))
  // Pausing alone discards the exact position, even though the phone reports no movement.
  state.next('paused')
  state.next('resumed')
  expect(await shownAfter(tower)).toEqual(tower)
  following.unsubscribe()
})

test('clears the position when the permission is withdrawn', async () => {
  const { sensor, positions, state, location } = phone()
  const onAllowed = vi.fn()
  location.allowedOnReturn.subscribe(onAllowed)
  location.watchPosition().subscribe()
  await vi.waitFor(() => expect(positions.observed).toBe(true))
  positions.next(at(34))
  state.next('paused')
  vi.spyOn(sensor, 'isAllowed').mockResolvedValue(false)
  const isDenied = vi.spyOn(sensor, 'isDenied').mockResolvedValue(true)
  state.next('resumed')
  await vi.waitFor(() => expect(location.location.value).toBeUndefined())
  expect(onAllowed).not.toHaveBeenCalled()
  // `isAllowed` still resolves to false here: `allowedOnReturn` only needs the location not to be
  // denied.
  isDenied.mockResolvedValue(false)
  state.next('paused')
  state.next('resumed')
  await vi.waitFor(() => expect(onAllowed).toHaveBeenCalledOnce())
})

test('never asks for permission by itself, and tracks the user’s choice', async () => {
  const { sensor, location, track } = phone({ isAllowed: false })
  location.watchPosition().subscribe()
  await Promise.resolve()
  expect(sensor.watch).not.toHaveBeenCalled()
  // The sensor rejects with a plain string, which the use case compares directly.
  const current = vi.spyOn(sensor, 'current').mockRejectedValue('denied')
  expect(await location.getCurrentLocation()).toBeUndefined()
  expect(location.status.value).toBe('permissionDenied')
  // The permission wasn't granted before the request and the status changes, so the result counts
  // as the user's choice.
  expect(track).toHaveBeenCalledWith('Access Location', { Status: "Don't Allow" })
  current.mockResolvedValue(at(34))
  expect(await location.getCurrentLocation()).toEqual(at(34))
  expect(location.status.value).toBe('permissionGranted')
})

// In the first case, waiting ends at an accuracy of 20, so the later 5 is not used. In the second,
// 2000 is worse than 900 and doesn't replace it. In the third, only the starting position is left.
test.each([
  ['the first exact position', [at(34.005, 900), at(34, 20), at(34, 5)], at(34, 20)],
  ['the best rough position after ten seconds', [at(34.005, 900), at(34.009, 2000)], at(34.005, 900)],
  ['the first position if no other follows', [], at(34.008, 1400)],
])('waits for GPS, and returns %s', async (_, reported, expected) => {
  vi.useFakeTimers()
  const { positions, location } = phone()
  const found = vi.fn()
  void location.waitForExactLocation(at(34.008, 1400)).then(found)
  for (const position of reported) positions.next(position)
  await vi.advanceTimersByTimeAsync(9000)
  // An exact position resolves at once, without the timer. A rough one must still be pending after
  // nine seconds and arrive with the tenth.
  expect(found).toHaveBeenCalledTimes(expected.accuracy < 50 ? 1 : 0)
  await vi.advanceTimersByTimeAsync(1000)
  expect(found).toHaveBeenCalledExactlyOnceWith(expected)
  // The sensor must not be watched any longer once there is a result.
  expect(positions.observed).toBe(false)
  vi.useRealTimers()
})
