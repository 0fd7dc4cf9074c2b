/*
 * Checks how WebRTC reports and polled camera states end up in the statistics, using the real
 * metrics and a hand-fed poller state. `setUp` wires them together, and each test must call `end`
 * to detach the bloc and stop the metrics.
 */
import { BehaviorSubject } from 'rxjs'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { LiveViewStateModel } from '../../../models/camera/live_view_models'
import { LiveVideoStreamStore } from './live_video_stream_store'
import { LiveViewMetrics } from './live_view_metrics'
import { LiveViewStatisticsBloc } from './live_view_statistics_bloc'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

/**
 * The reports are keyed by their ID, as in a browser's `RTCStatsReport`, because the bloc looks up
 * pairs and candidates that way. The poller is reduced to its `state`, the one member that the
 * bloc reads.
 */
function setUp(reports: readonly { readonly id: string }[] = []) {
  const metrics = new LiveViewMetrics()
  const polled = new BehaviorSubject<LiveViewStateModel | undefined>(undefined)
  const bloc = new LiveViewStatisticsBloc(metrics, { state: polled } as never, new LiveVideoStreamStore())
  const getStats = vi.fn(async () => new Map(reports.map(report => [report.id, report])) as RTCStatsReport)
  metrics.watch(getStats)
  const end = () => {
    bloc.dispose()
    metrics.dispose()
  }
  return { bloc, polled, getStats, end }
}

const pair = { id: 'P', type: 'candidate-pair', state: 'succeeded', localCandidateId: 'L', remoteCandidateId: 'R' }
const local = { id: 'L', type: 'local-candidate', candidateType: 'host', protocol: 'udp', address: '10.0.0.2', port: 5 }

// No row reports the remote candidate `R`, so a missing candidate must not break the sample
// either.
it.each([
  ['a selected pair', [{ selectedCandidatePairId: 'P' }, pair, local], '10.0.0.2:5'],
  ['no selected pair', [{}, pair, local], undefined],
  ['a pair that is not reported', [{ selectedCandidatePairId: 'P' }, local], undefined],
  ['no address', [{ selectedCandidatePairId: 'P' }, pair, { ...local, address: undefined }], 'null:5'],
])('shows the address of a transport with %s', async (_, [transport, ...others], address) => {
  const { bloc, getStats, end } = setUp([{ id: 'T', type: 'transport', ...transport }, ...others] as never)
  // The asynchronous variant also lets the promise of `getStats` settle, so the sample has arrived
  // before the state is read.
  await vi.advanceTimersByTimeAsync(500)
  const { transports, candidatePairs } = bloc.state.value
  expect(transports.map(({ selectedPair }) => selectedPair?.local?.address)).toEqual([address])
  // Among `others`, the local candidate is the one report that isn't a pair, hence the 1 that is
  // subtracted.
  expect(candidatePairs).toHaveLength(others.length - 1)
  expect(getStats).toHaveBeenCalledOnce()
  end()
})

it('records each new state of the camera, even if only its rotation has changed', () => {
  const { bloc, polled, end } = setUp()
  const at = (currentZone: number): LiveViewStateModel => ({
    onDemandState: 'streamStarted',
    onDemandError: 'none',
    rotationState: { currentZone, rotationState: undefined },
  })
  // `undefined` is skipped, and the second `at(1)` is a new object with equal content, so it adds
  // nothing. `at(2)` differs in its zone and is recorded.
  for (const state of [at(1), undefined, at(1), at(2)]) {
    polled.next(state)
    // The changes are keyed by time in milliseconds. Without this step, a later entry would
    // overwrite an earlier one.
    vi.advanceTimersByTime(1)
  }
  expect(Object.values(bloc.state.value.onDemandChanges)).toEqual(['streamStarted', 'streamStarted'])
  end()
})
