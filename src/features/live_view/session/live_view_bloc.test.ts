import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import type { ApiCall } from '../../../cloud/api_call'
import { CloudProvider } from '../../../cloud/cloud_provider'
import { LiveViewUseCase } from '../../../domain/live_view/live_view_use_case'
import { AppFailure } from '../../../kernel/failure'
import type { DependencyGetter } from '../../../kernel/scope'
import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import { OpenWindowTracker } from '../../../platform/open_window_tracker'
import { type JsonObject, KeyValueStore } from '../../../storage/key_value_store'
import { LiveVideoStreamStore } from './live_video_stream_store'
import { LiveViewBloc, type LiveViewDependencies } from './live_view_bloc'
import { LiveViewStatePoller } from './live_view_state_poller'
import type { RtcHandlers } from './rtc_connection'

const camera = { id: '608_1', model: 608, firmware: '1.0.0', onDemandState: 'onDemandEnabled' } as AppCameraModel
const stream = { getVideoTracks: () => [{}] } as unknown as MediaStream
const refused = (code: string) => new AppFailure('refused', code, { code })

/** A live view with a simulated connection, and a server that records its requests. */
function setUp({
  seconds = 9000,
  isForeign = false,
  obstacle = Promise.resolve(undefined) as LiveViewDependencies['obstacle'],
} = {}) {
  const requests: { readonly what: string; readonly body: unknown }[] = []
  const answers: Record<string, () => unknown> = {}
  let state = 'streamRequested'
  let error = 'none'
  const send = async ({ method, path, body }: ApiCall<unknown>) => {
    const what = path.split('/').at(-1) ?? ''
    const device = { physicalDeviceIdentifiers: camera.id, deviceState: { onDemandState: state } }
    if (path.endsWith('devices/state')) {
      await answers.states?.()
      return [device]
    }
    if (what === 'state') {
      await answers.state?.()
      return { onDemandState: state, onDemandError: error, rotationState: undefined }
    }
    requests.push({ what, body })
    if (what in answers) return answers[what]?.()
    return method === 'GET' ? { region: 'r', accessKey: 'a', secretKey: 's', channel: 'c' } : undefined
  }
  const cloud = { send: send as LiveViewDependencies['cloud']['send'] }
  const picture = new LiveVideoStreamStore()
  let handlers: RtcHandlers | undefined
  const connection = {
    answerReceived: false,
    opened: 0,
    open: async (_: unknown, given: RtcHandlers) => {
      connection.opened++
      handlers = given
      connection.answerReceived = true
      given.onOfferSent()
    },
    close: () => {
      handlers = undefined
    },
    getStats: async () => undefined,
  }
  const noop = () => {}
  const metrics = {
    recordPoll: noop,
    recordState: noop,
    recordRendering: noop,
    recordRequest: noop,
    watch: noop,
    finish: noop,
  }
  const stored = new Map<string, JsonObject>()
  const store = {
    getAll: async () => [...stored.values()],
    put: async (_: string, key: string, value: JsonObject) => stored.set(key, value).has(key),
    delete: async (_: string, key: string) => void stored.delete(key),
  }
  const openWindows = (windowId: string) => ({ windowId, waitUntilClosed: async () => {} })
  const instances = new Map<unknown, unknown>([
    [CloudProvider, cloud],
    [KeyValueStore, store],
    [OpenWindowTracker, openWindows('after the restart')],
  ])
  const tracked: string[] = []
  const liveViews = new LiveViewUseCase(cloud, store, openWindows('before the restart'))
  const services = {
    cloud,
    liveViews,
    statuses: { getStatuses: async () => ({ cameraStatuses: [], pwsStatuses: [] }) },
    minutes: {
      dueWarning: async (_id: string, _when: string, left: number) => (left <= 600 ? 'tenMinutes' : undefined),
    },
    connection,
    poller: new LiveViewStatePoller(cloud, camera.id),
    picture,
    logger: { log: noop, error: noop, videoRendered: false },
    metrics,
    statistics: { setRequestState: noop },
    analytics: { track: (name: string) => tracked.push(name) },
    obstacle,
  } as unknown as LiveViewDependencies
  const bloc = new LiveViewBloc({ ...camera, isForeign }, seconds, services, false)
  const wait = (ms: number) => vi.advanceTimersByTimeAsync(ms)
  return {
    bloc,
    answers,
    connection,
    liveViews,
    tracked,
    /** Simulates a restart of the app, which creates this instance at the start. */
    restart: () => LiveViewUseCase.provided.make((key => instances.get(key)) as DependencyGetter),
    wait,
    count: (what: string) => requests.filter(each => each.what === what).length,
    lastStop: () => requests.findLast(each => each.what === 'stop')?.body,
    report: (newState: string, newError = 'none') => {
      state = newState
      error = newError
    },
    /** Simulates a phone that plays the video only after a tap. */
    setWaitingForTap: (isWaitingForTap: boolean) => {
      if (isWaitingForTap) handlers?.onStream(stream)
      picture.setWaitingForTap(stream, isWaitingForTap)
    },
    setConnection: (newState: RTCPeerConnectionState) => handlers?.onState(newState),
    show: () => {
      handlers?.onState('connected')
      handlers?.onStream(stream)
      picture.onPicture(stream, { width: 1280, height: 720 })
    },
    begin: async () => {
      bloc.start()
      await wait(0)
    },
    end: () => {
      bloc.dispose()
      services.poller.dispose()
      liveViews.dispose()
    },
  }
}

type View = ReturnType<typeof setUp>

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

describe('stops the camera exactly once when a live view ends', () => {
  const ends: Record<string, readonly [(view: View) => unknown, string | undefined]> = {
    'the user leaves': [({ bloc }) => bloc.leave('back'), undefined],
    'a notification opens another page': [({ liveViews }) => liveViews.running?.stop(), undefined],
    'the connection is lost': [
      async ({ setConnection, wait }) => [setConnection('disconnected'), await wait(5000)],
      'connectionLost',
    ],
    'the battery runs low': [
      async ({ report, wait }) => [report('streamFailed', 'lowBatteryDay'), await wait(3000)],
      'lowBattery',
    ],
    'the camera stops by itself': [
      async ({ report, wait }) => [report('streamFinished'), await wait(3000)],
      'cameraStopped',
    ],
    'its owner stops sharing the camera': [
      async ({ answers, wait }) => {
        answers.state = () => {
          throw new AppFailure('refused', 'gone', { status: 404, code: 'DeviceDoesNotExist' })
        }
        await wait(3000)
      },
      'accessLost',
    ],
    'somebody requests a photo': [async ({ report, wait }) => [report('photoRequested'), await wait(3000)], 'failed'],
    'the user doesn’t confirm that they are still watching': [({ wait }) => wait(301_000), 'sessionOver'],
  }
  it.each(Object.entries(ends))('%s', async (_, [end, reason]) => {
    const view = setUp()
    await view.begin()
    view.show()
    await view.wait(2000)
    await end(view)
    await view.wait(0)
    expect(view.bloc.ended.value).toBe(reason)
    view.end()
    await view.wait(60_000)
    expect([view.count('start'), view.count('stop')]).toEqual([1, 1])
  })

  it('even without a signal at that moment', async () => {
    const view = setUp()
    await view.begin()
    let isOffline = true
    view.answers.stop = () => {
      if (isOffline) throw new AppFailure('unreachable', 'no signal')
    }
    view.bloc.leave('back')
    await view.wait(2500)
    isOffline = false
    await view.wait(60_000)
    expect(view.count('stop')).toBe(3)
    view.end()
  })

  it.each(['timedOut', 'outage'] as const)('even if the responses to start and stop are lost: %s', async kind => {
    const view = setUp()
    let lost = 0
    const lose = () => {
      if (lost++ < 2) throw new AppFailure(kind, 'no clear answer')
    }
    Object.assign(view.answers, { start: lose, stop: lose })
    await view.begin()
    await view.wait(60_000)
    expect([view.bloc.ended.value, view.count('start'), view.count('stop')]).toEqual(['failed', 1, 2])
    view.end()
  })

  it('at the next start of the app, if no stop got through before', async () => {
    const view = setUp()
    await view.begin()
    view.answers.stop = () => {
      throw new AppFailure('unreachable', 'no signal')
    }
    view.bloc.leave('back')
    await view.wait(0)
    view.end()
    view.answers.stop = () => undefined
    for (let starts = 0; starts < 2; starts++) {
      view.restart()
      await view.wait(0)
    }
    expect(view.count('stop')).toBe(2)
  })

  it('without stopping a live view that starts while the app looks for earlier ones', async () => {
    const { answers, liveViews, restart, wait, count } = setUp()
    await liveViews.start(camera.id)
    let respond = () => {}
    answers.states = () => new Promise<void>(resolve => (respond = resolve))
    const restarted = restart()
    await wait(0)
    await restarted.start(camera.id)
    respond()
    await wait(0)
    expect(count('stop')).toBe(0)
  })

  it('without stopping the next live view by mistake', async () => {
    const { answers, liveViews, wait, count, end } = setUp()
    await liveViews.start(camera.id)
    let lose = () => {}
    answers.stop = () => new Promise((_, reject) => (lose = () => reject(new AppFailure('timedOut', 'lost'))))
    const stopped = liveViews.stop(camera.id, 5, false)
    await wait(10_000)
    await liveViews.start(camera.id)
    lose()
    await stopped
    await wait(60_000)
    expect(count('stop')).toBe(1)
    end()
  })

  it('even if the next live view is refused because the previous one is still running', async () => {
    const { answers, liveViews, wait, count, end } = setUp()
    await liveViews.start(camera.id)
    answers.stop = () => {
      throw new AppFailure('unreachable', 'no signal')
    }
    await liveViews.stop(camera.id, 5, false)
    answers.start = () => {
      throw refused('ODStateNotSupported')
    }
    answers.stop = () => undefined
    await expect(liveViews.start(camera.id)).rejects.toThrow()
    await wait(60_000)
    expect(count('stop')).toBe(2)
    end()
  })

  it('but not at all if somebody else is watching', async () => {
    const view = setUp()
    view.answers.start = () => {
      throw refused('ODStateNotSupported')
    }
    view.report('streamStarted')
    await view.begin()
    expect(view.bloc.ended.value).toBe('alreadyStarted')
    view.end()
    await view.wait(60_000)
    expect(view.count('stop')).toBe(0)
  })
})

it('tracks the end once if the user doesn’t confirm that they are still watching', async () => {
  const view = setUp()
  await view.begin()
  view.show()
  await view.wait(301_000)
  view.end()
  const ends = view.tracked.filter(name => /Stop|End/.test(name))
  expect(ends).toEqual(['Live View Homepage - Stop', 'Live View_End'])
})

it.each(['lowBattery', 'alreadyStarted'] as const)('doesn’t start if there is an obstacle: %s', async obstacle => {
  const view = setUp({ obstacle: Promise.resolve(obstacle) })
  await view.begin()
  expect(view.bloc.ended.value).toBe(obstacle)
  expect([view.count('start'), view.count('stop')]).toEqual([0, 0])
  view.end()
})

it('doesn’t start if the user leaves before the camera’s state is known', async () => {
  let findNoObstacle = () => {}
  const view = setUp({ obstacle: new Promise(resolve => (findNoObstacle = () => resolve(undefined))) })
  await view.begin()
  view.bloc.leave('back')
  findNoObstacle()
  await view.wait(0)
  expect([view.count('start'), view.count('stop')]).toEqual([0, 0])
  view.end()
})

it.each([
  [false, 'left10minutes'],
  [true, 'sessionOver'],
])('warns only the owner that few minutes are left (shared: %s)', async (isForeign, reason) => {
  const view = setUp({ seconds: 800, isForeign })
  await view.begin()
  view.show()
  await view.wait(301_000)
  expect(view.bloc.ended.value).toBe(reason)
  view.end()
})

it('ends when the minutes of the plan are used up', async () => {
  const view = setUp({ seconds: 100 })
  await view.begin()
  view.show()
  await view.wait(101_000)
  expect(view.bloc.ended.value).toBe('outOfMinutes')
  expect(view.lastStop()).toEqual({ isAutoFinish: true, duration: '00:01:40' })
  view.end()
})

it('goes on if the server refuses to tell the camera’s state, and uses the next one that it gets', async () => {
  const view = setUp()
  await view.begin()
  view.show()
  view.answers.state = () => {
    throw new AppFailure('refused', 'There is no state yet', { status: 404, code: 'StateNotFound' })
  }
  await view.wait(10_000)
  expect(view.bloc.ended.value).toBeUndefined()
  delete view.answers.state
  view.report('streamFailed', 'lowBatteryDay')
  await view.wait(3000)
  expect(view.bloc.ended.value).toBe('lowBattery')
  view.end()
})

it('ignores the camera’s previous state until the server has accepted the start', async () => {
  const view = setUp()
  let accept = () => {}
  view.answers.start = () => new Promise<void>(resolve => (accept = resolve))
  view.report('streamFinished')
  await view.begin()
  await view.wait(7000)
  view.report('streamRequested')
  accept()
  await view.wait(4000)
  expect(view.bloc.ended.value).toBeUndefined()
  view.end()
})

it('reconnects three times if there is no picture, then gives up', async () => {
  const view = setUp()
  await view.begin()
  for (let attempt = 1; attempt <= 4; attempt++) {
    expect(view.connection.opened).toBe(attempt)
    view.setConnection('connected')
    await view.wait(3000)
  }
  expect(view.bloc.ended.value).toBe('failed')
  expect([view.count('start'), view.count('stop')]).toEqual([1, 1])
  view.end()
})

it('counts the time until the user taps the video, and reconnects only if there is no picture afterwards', async () => {
  const view = setUp()
  await view.begin()
  view.setWaitingForTap(true)
  view.setConnection('connected')
  await view.wait(60_000)
  expect(view.connection.opened).toBe(1)
  expect(view.bloc.timer.seconds.value).toBeGreaterThan(50)
  view.setWaitingForTap(false)
  await view.wait(3000)
  expect(view.connection.opened).toBe(2)
  view.end()
})
