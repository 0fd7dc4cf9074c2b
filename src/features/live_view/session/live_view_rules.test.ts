/*
 * Pins down the timing and decision rules of a live view by replaying short scripts against the
 * real classes. The helpers `run` and `watch` feed in states or seconds and return what was
 * reported, so each test only compares lists. Where a rule depends on waiting, fake timers replace
 * the clock, and a test must restore the real ones before it ends. The firmware check and the
 * timer intervals are plain functions, compared with tables of expected values.
 */
import { describe, expect, it, vi } from 'vitest'
import { isFirmwareTooOldForLongerSessions } from '../../../domain/live_view/live_view_duration'
import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import type { OnDemandState, OnDemandStateError } from '../../../models/camera/current_camera_activity'
import { LiveViewContinuationController } from './live_view_continuation_controller'
import { LiveViewOnDemandStateMachine } from './live_view_on_demand_state_machine'
import { getLiveViewTimerIntervalMs, VideoTimer } from './video_timer'

describe('the states of a camera', () => {
  const run = (initial: OnDemandState, ...reports: readonly (readonly [OnDemandState, OnDemandStateError?])[]) => {
    vi.useFakeTimers()
    const events: string[] = []
    const machine = new LiveViewOnDemandStateMachine(event => events.push(event))
    machine.start(initial)
    for (const [onDemandState, onDemandError = 'none'] of reports) {
      machine.onState({ onDemandState, onDemandError, rotationState: undefined })
    }
    // `splice(0)` empties the array that the machine's callback still pushes to. So `atOnce` holds
    // the events up to here, and `events` then collects just those of the next five seconds.
    const atOnce = events.splice(0)
    vi.advanceTimersByTime(5000)
    vi.useRealTimers()
    return { atOnce, later: events }
  }

  // `streamRequested` yields no event, so a row's result is the `init` from `start` followed by
  // the one event of its last state.
  it.each<[OnDemandState, OnDemandStateError, string]>([
    ['streamStarted', 'none', 'started'],
    ['streamFinished', 'none', 'stopped'],
    ['streamStopRequested', 'runOutOfMinutes', 'outOfMinutes'],
    ['streamFailed', 'lowBatteryNight', 'failedLowBatteryNight'],
    ['streamFailed', 'kvsError', 'startingFailed'],
    ['streamRequestTimeout', 'none', 'timeout'],
    ['photoRequested', 'none', 'wrongState'],
  ])('%s with %s means %s', (state, error, event) => {
    expect(run('onDemandEnabled', ['streamRequested'], [state, error]).atOnce).toEqual(['init', event])
  })

  // `streamStarted` counts as busy, so `start` doesn't send `init`. Repeating that state changes
  // nothing, while `streamFinished` starts the cooldown of 5000 ms.
  it('start a live view five seconds after the end of an earlier one', () => {
    expect(run('streamStarted', ['streamStarted'])).toEqual({ atOnce: [], later: [] })
    expect(run('streamStarted', ['streamFinished'])).toEqual({ atOnce: [], later: ['init'] })
  })

  it('report only once that the camera has stopped', () => {
    expect(run('off', ['streamStopRequested'], ['streamFinished']).atOnce).toEqual(['init', 'stopped'])
  })
})

describe('continuing after five minutes', () => {
  // Plays the seconds from 1 to `until`. An answer is given after its second has been processed,
  // and `shownAt` holds the seconds at which a hidden banner appeared.
  const watch = (until: number, answersAt: readonly number[] = []) => {
    const ended: number[] = []
    const shownAt: number[] = []
    const rule = new LiveViewContinuationController(blocks => ended.push(blocks))
    for (let second = 1; second <= until; second++) {
      const wasShown = rule.banner.value.isShown
      rule.onSecond(second)
      if (rule.banner.value.isShown && !wasShown) shownAt.push(second)
      if (answersAt.includes(second)) rule.confirm()
    }
    return { ended, shownAt, banner: rule.banner.value }
  }

  it('is offered half a minute before the end, and required to go on', () => {
    expect(watch(269).shownAt).toEqual([])
    expect(watch(299).banner).toEqual({ isShown: true, remaining: 0, canContinue: true })
    expect(watch(300)).toMatchObject({ ended: [1], shownAt: [270], banner: { isShown: false } })
  })

  // Each answer moves the end by 300 seconds, so the banner returns at 570 and 870. The run stops
  // at 880, when the last banner is shown but nothing has ended yet.
  it('is possible for up to fifteen minutes', () => {
    expect(watch(880, [280, 575])).toMatchObject({
      ended: [],
      shownAt: [270, 570, 870],
      banner: { canContinue: false },
    })
  })
})

// The model matters as well as the version: 300 is refused even with 99.0.0, while 540 passes with
// 1.0.1. An absent version counts as too old.
it.each([
  [408, '11.024.121', true],
  [408, '11.24.122', false],
  [540, '1.0.1', false],
  [300, '99.0.0', true],
  [608, undefined, true],
] as const)('firmware of model %s: %s is too old for longer sessions: %s', (model, firmware, isTooOld) => {
  expect(isFirmwareTooOldForLongerSessions({ model, firmware } as AppCameraModel)).toBe(isTooOld)
})

it('counts each watched second, even if the phone’s timers are late', () => {
  // An interval of 990 ms gains 10 ms per second, which is 3000 ms over 300 seconds. Over 900
  // seconds, 3000 / 900 is about 3.3 ms, hence 997.
  expect([
    getLiveViewTimerIntervalMs(3000, 300),
    getLiveViewTimerIntervalMs(3000, 900),
    getLiveViewTimerIntervalMs(10_000, 300),
  ]).toEqual([990, 997, 1000])
  vi.useFakeTimers()
  const timer = new VideoTimer()
  const seconds: number[] = []
  timer.seconds.subscribe(second => seconds.push(second))
  timer.start(990)
  // Second 1 comes at 990 ms, and the pause begins 510 ms into the next one. The minute of pause
  // doesn't count, so 480 ms after resuming, second 2 is due.
  vi.advanceTimersByTime(1500)
  timer.pause()
  vi.advanceTimersByTime(60_000)
  timer.resume()
  vi.advanceTimersByTime(500)
  expect(seconds).toEqual([0, 1, 2])
  // The clock jumps by three intervals of 990 ms. The next tick has to deliver the seconds 3, 4
  // and 5 one by one instead of skipping to the last.
  const late = performance.now() + 2970
  vi.spyOn(performance, 'now').mockReturnValue(late)
  vi.advanceTimersByTime(1000)
  expect(seconds).toEqual([0, 1, 2, 3, 4, 5])
  timer.dispose()
  vi.restoreAllMocks()
  vi.useRealTimers()
})
