/*
 * Checks how reported positions become a walk's path, first with the pure functions and then with
 * the recorder that drives them. Positions lie on one meridian at a given number of meters north
 * of a start, so expected paths read as plain distances. The last test replaces the sensors and
 * the app's life cycle with subjects, and steers the recorder by emitting on them.
 */
import { BehaviorSubject, Subject } from 'rxjs'
import { expect, it, vi } from 'vitest'
import type { AppLifeCycleState } from '../../../../platform/life_cycle'
import type { PhoneLocation } from '../../../../platform/phone_location_sensor'
import { PhoneStillnessDetector } from '../../../../platform/phone_stillness_monitor'
import {
  addPositionToWalkRecording,
  applyPhoneMotionToWalkRecording,
  getGreatCircleDistanceMeters,
  initialWalkRecording,
  pauseWalkRecording,
  resumeWalkRecording,
  type WalkRecording,
} from './walk_path'
import { WalkRecorder } from './walk_recorder'

const start = { lat: 45, lon: -93 }
/** A position this many meters north of the start. */
const at = (north: number, accuracy = 5) => ({ lat: 45 + (north / 6_378_137) * (180 / Math.PI), lon: -93, accuracy })
/**
 * Feeds the positions in order, each into the recording that the previous one produced.
 */
const walked = (walk: WalkRecording, ...positions: ReturnType<typeof at>[]) =>
  positions.reduce(addPositionToWalkRecording, walk)
const northOf = ({ points }: WalkRecording) =>
  points.map(point => Math.round(getGreatCircleDistanceMeters(start, point)))

it('records steps, but ignores small movements and a single outlier', () => {
  // 200 is 194 m from the last point, over the 80 m limit, so it's held as an outlier. 8 is only 2
  // m from 6 and counts as a small move, and 14 is 8 m away, above the 5 m minimum.
  const walk = walked(initialWalkRecording, at(0), at(6), at(200), at(8), at(14))
  expect(northOf(walk)).toEqual([0, 6, 14])
  // At an accuracy of 15 m, a step must exceed 10 m. Two moves of 7 m are only counted; the third
  // adds the midpoint, about 3.5 m, which rounds to 4.
  expect(northOf(walked(initialWalkRecording, at(0, 15), at(7, 15), at(7, 15)))).toEqual([0])
  expect(northOf(walked(initialWalkRecording, at(0, 15), at(7, 15), at(7, 15), at(7, 15)))).toEqual([0, 4])
})

it('accepts a distant position once a second one confirms it, and fills the gap', () => {
  const walk = walked(initialWalkRecording, at(0), at(200), at(211))
  // 200 m at 12 m spacing gives 17 points. They end at the confirmed outlier, not at 211, which
  // only confirms it.
  expect(walk.points).toHaveLength(1 + 17)
  expect(northOf(walk).at(-1)).toBe(200)
  // 1500 m would need 125 points, but a gap is capped at 80.
  expect(walked(initialWalkRecording, at(0), at(1500), at(1510)).points).toHaveLength(1 + 80)
})

it('continues at the user’s current position after a pause', () => {
  // The user has rested before the pause, so the motion sensor last reported a phone at rest.
  const resting = applyPhoneMotionToWalkRecording(walked(initialWalkRecording, at(0)), true)
  const paused = walked(pauseWalkRecording(resting), at(40))
  const resumed = walked(resumeWalkRecording(paused), at(60))
  expect(northOf(resumed)).toEqual([0, 60])
  // 2 m is normally too small a step, but the first position after a rest is added regardless.
  expect(
    northOf(walked(applyPhoneMotionToWalkRecording(applyPhoneMotionToWalkRecording(resumed, true), false), at(62))),
  ).toEqual([0, 60, 62])
})

it('leaves out rough positions at the start and after a pause, until GPS is ready', () => {
  const started = walked(initialWalkRecording, at(890, 1400), at(880, 900))
  expect(started.points).toEqual([])
  // A resting phone may be the reason why there is no second position.
  const walk = walked(applyPhoneMotionToWalkRecording(started, true), at(0))
  // The first point is accepted even while the phone counts as still.
  expect(northOf(walk)).toEqual([0])
  const resumed = resumeWalkRecording(pauseWalkRecording(walk))
  // The rough position doesn't use up the continuation, so 70 is still added directly.
  expect(northOf(walked(resumed, at(950, 1400), at(70)))).toEqual([0, 70])
})

it('detects a phone at rest after five samples', () => {
  const phone = new PhoneStillnessDetector()
  expect([1, 2, 3, 4, 5].map(() => phone.add(0.1, 0.1, 0.1))).toEqual([
    undefined,
    undefined,
    undefined,
    undefined,
    true,
  ])
  expect(phone.add(2, 0, 0)).toBe(false)
})

it('uses the sensors only while it records in the foreground, and pauses when access to the location is lost', async () => {
  vi.stubGlobal('navigator', {})
  const positions = new Subject<PhoneLocation>()
  const isStill = new Subject<boolean>()
  const state = new BehaviorSubject<AppLifeCycleState>('resumed')
  const recorder = new WalkRecorder({
    location: { getCurrentLocation: async () => at(0) },
    positions: { watch: () => positions },
    motion: { isStill, requestPermission: async () => {} },
    lifeCycle: { state },
    keyValueStore: { getAll: async () => [], put: async () => true, clearBox: async () => {} },
  } as never)
  await recorder.start()
  recorder.pause()
  expect([positions.observed, isStill.observed]).toEqual([false, false])
  recorder.resume()
  positions.next(at(30))
  state.next('paused')
  // Going to the background unsubscribes without completing the stream, so it isn't mistaken for
  // lost access.
  expect(positions.observed).toBe(false)
  state.next('resumed')
  for (const position of [at(900, 1400), at(60)]) positions.next(position)
  expect(recorder.state.value.status).toBe('recording')
  positions.complete()
  expect(recorder.state.value).toMatchObject({ status: 'paused', isBlocked: true })
  // Latitudes match exactly because these positions are added as reported, without interpolation.
  expect(recorder.state.value.points.map(({ lat }) => lat)).toEqual([0, 30, 60].map(north => at(north).lat))
  recorder.dispose()
  vi.unstubAllGlobals()
})
