/*
 * Gathers figures about a live view from several sources into one observable snapshot. WebRTC
 * samples arrive through the metrics' callback, camera states and rendering through subscriptions,
 * and request, signaling and connection states through setters that the owner calls. Every change
 * goes through `#set`, which publishes a new object and leaves the former one untouched. The
 * functions at the end resolve the IDs by which WebRTC reports refer to each other, so that
 * readers of the state get nested objects. After `dispose`, the state no longer changes.
 */
import { BehaviorSubject, distinctUntilChanged, filter, map } from 'rxjs'
import { DisposableResources } from '../../../kernel/disposables'
import type { ObservableValue } from '../../../kernel/state'
import type { OnDemandState } from '../../../models/camera/current_camera_activity'
import { isDeepEqual } from '../../../utils/is_deep_equal'
import type { LiveVideoStreamStore } from './live_video_stream_store'
import type { LiveViewMetrics } from './live_view_metrics'
import type { LiveViewStatePoller } from './live_view_state_poller'

type RequestState = 'init' | 'progress' | 'success' | 'failed'
type TrackKind = 'video' | 'audio'

export interface RequestStats {
  readonly started: RequestState
  readonly start: RequestState
  readonly stop: RequestState
}

interface SignalingState {
  readonly socketOpened: boolean
  readonly sdpOfferSent: boolean
  readonly sdpAnswerReceived: boolean
}

interface TrackInfo {
  readonly kind: TrackKind
  /** In ISO 8601 format, like all times in this file. */
  readonly time: string
}

interface StreamInfo {
  readonly time: string
  readonly hasAudio: boolean
  readonly hasVideo: boolean
}

/**
 * The two connection states are absent until their first setter call. `tracks` and `streams` only
 * grow: an entry stays even if its track has ended since.
 */
interface RtcStates {
  readonly iceConnectionState?: string
  readonly connectionState?: string
  readonly tracks: readonly TrackInfo[]
  readonly streams: readonly StreamInfo[]
  readonly isVideoRendering: boolean
}

interface StatisticsCandidate {
  readonly id: string
  readonly candidateType: string | undefined
  readonly protocol: string | undefined
  /** The network address with the port. */
  readonly address: string
}

/**
 * `local` and `remote` are undefined if the sample has no report for the candidate's ID.
 */
interface StatisticsCandidatePair {
  readonly id: string
  readonly local: StatisticsCandidate | undefined
  readonly remote: StatisticsCandidate | undefined
  readonly state: string | undefined
}

interface StatisticsTransport {
  readonly id: string
  readonly iceState: string | undefined
  readonly bytesSent: number | undefined
  readonly bytesReceived: number | undefined
  readonly selectedCandidatePairChanges: number | undefined
  readonly selectedPair: StatisticsCandidatePair | undefined
  readonly iceRole: string | undefined
  readonly packetsSent: number | undefined
  readonly packetsReceived: number | undefined
}

/**
 * Each sample replaces `transports`, `candidatePairs` and `codecs` as a whole, whereas
 * `onDemandChanges`, the tracks and the streams accumulate.
 */
interface LiveViewStatisticsState {
  readonly transports: readonly StatisticsTransport[]
  readonly candidatePairs: readonly StatisticsCandidatePair[]
  readonly requestStats: RequestStats
  /** The states that the camera has reported, by the time at which the app received them. */
  readonly onDemandChanges: Readonly<Record<string, OnDemandState>>
  readonly signalingState: SignalingState
  readonly rtcStates: RtcStates
  readonly codecs: readonly string[]
}

/**
 * All instances start from this same object, so updates must copy it and never change it in place.
 */
const initialState: LiveViewStatisticsState = {
  transports: [],
  candidatePairs: [],
  requestStats: { started: 'init', start: 'init', stop: 'init' },
  onDemandChanges: {},
  signalingState: { socketOpened: false, sdpOfferSent: false, sdpAnswerReceived: false },
  rtcStates: { tracks: [], streams: [], isVideoRendering: false },
  codecs: [],
}

/**
 * The text is in UTC, has milliseconds and sorts by time, which makes it usable as a key in
 * `onDemandChanges`.
 */
const timeText = () => new Date().toISOString()

/** Current statistics of a running live view: its requests, its connection, and the states that the camera reports. */
export class LiveViewStatisticsBloc {
  readonly #state = new BehaviorSubject(initialState)
  readonly #disposables = new DisposableResources()

  constructor(
    private readonly metrics: LiveViewMetrics,
    poller: LiveViewStatePoller,
    picture: LiveVideoStreamStore,
  ) {
    // `onStats` holds a single callback. A second bloc on the same metrics would take the samples
    // away from the first.
    metrics.onStats = reports => this.#sample(reports)
    // The poller publishes `undefined` when it restarts. Dropping that before the comparison means
    // that an unchanged state after a restart isn't recorded again. The comparison is deep and
    // covers the whole state, so a mere rotation adds an entry with the same `onDemandState`.
    const polled = poller.state.pipe(
      filter(state => state !== undefined),
      distinctUntilChanged((previous, state) => isDeepEqual(previous, state)),
    )
    // A state that the poller already has arrives during this call, so the constructor may already
    // add the first entry.
    this.#disposables.add(polled.subscribe(({ onDemandState }) => this.#addOnDemand(onDemandState)))
    // The store's state can change for other reasons. Comparing just this flag avoids needless
    // updates.
    const rendering = picture.state.pipe(
      map(({ isRendering }) => isRendering),
      distinctUntilChanged(),
    )
    this.#disposables.add(rendering.subscribe(isVideoRendering => this.#setRtc({ isVideoRendering })))
  }

  get state(): ObservableValue<LiveViewStatisticsState> {
    return this.#state
  }

  /**
   * Merges the given fields into the present ones: `{ start: 'progress' }` leaves `started` and
   * `stop` as they are.
   */
  setRequestState(changes: Partial<RequestStats>): void {
    this.#set({ requestStats: { ...this.#state.value.requestStats, ...changes } })
  }

  setSignalingState(changes: Partial<SignalingState>): void {
    this.#set({ signalingState: { ...this.#state.value.signalingState, ...changes } })
  }

  setConnectionState(connectionState: string): void {
    this.#setRtc({ connectionState })
  }

  setIceConnectionState(iceConnectionState: string): void {
    this.#setRtc({ iceConnectionState })
  }

  /**
   * Copies the list instead of pushing to it, since earlier snapshots share the old array. A
   * second track of the same kind gets its own entry.
   */
  addTrack(kind: TrackKind): void {
    this.#setRtc({ tracks: [...this.#state.value.rtcStates.tracks, { kind, time: timeText() }] })
  }

  addStream(hasAudio: boolean, hasVideo: boolean): void {
    this.#setRtc({ streams: [...this.#state.value.rtcStates.streams, { time: timeText(), hasAudio, hasVideo }] })
  }

  /**
   * Puts an empty callback in place of this bloc's, since the metrics may outlive it. Completing
   * the subject tells subscribers that nothing more comes; later setter calls have no effect, but
   * the last value stays readable.
   */
  dispose(): void {
    this.metrics.onStats = () => {}
    this.#disposables.dispose()
    this.#state.complete()
  }

  /**
   * The merge is shallow: a nested object in `changes` replaces the former one entirely. That's
   * why callers spread the present nested value first.
   */
  #set(changes: Partial<LiveViewStatisticsState>): void {
    this.#state.next({ ...this.#state.value, ...changes })
  }

  #setRtc(changes: Partial<RtcStates>): void {
    this.#set({ rtcStates: { ...this.#state.value.rtcStates, ...changes } })
  }

  /**
   * Two states within the same millisecond share a key, and the later one wins.
   */
  #addOnDemand(state: OnDemandState): void {
    this.#set({ onDemandChanges: { ...this.#state.value.onDemandChanges, [timeText()]: state } })
  }

  /**
   * Rebuilds the three lists from one sample and publishes them together, so subscribers never see
   * transports of one sample beside pairs of another. The order of the reports doesn't matter,
   * because references are looked up in the complete map.
   */
  #sample(reports: RTCStatsReport): void {
    const transports: StatisticsTransport[] = []
    const candidatePairs: StatisticsCandidatePair[] = []
    const codecs: string[] = []
    for (const report of reports.values()) {
      if (report.type === 'transport') transports.push(transportOf(report, reports))
      if (report.type === 'candidate-pair') candidatePairs.push(pairOf(report, reports))
      if (report.type === 'codec') codecs.push(String(report.mimeType))
    }
    this.#set({ transports, candidatePairs, codecs })
  }
}

/** A WebRTC statistics report, with the fields that this file uses. Each type of report has some of them. */
interface Report {
  readonly id: string
  readonly iceState?: string
  readonly iceRole?: string
  readonly bytesSent?: number
  readonly bytesReceived?: number
  readonly packetsSent?: number
  readonly packetsReceived?: number
  readonly selectedCandidatePairChanges?: number
  readonly selectedCandidatePairId?: string
  readonly state?: string
  readonly localCandidateId?: string
  readonly remoteCandidateId?: string
  readonly candidateType?: string
  readonly protocol?: string
  readonly address?: string | null
  readonly port?: number | null
}

/**
 * Gives undefined both for an absent ID and for an ID without a report. The type of the result is
 * merely asserted: the browser's map returns untyped values.
 */
const find = (reports: RTCStatsReport, id: string | undefined): Report | undefined =>
  id === undefined ? undefined : reports.get(id)

/**
 * Follows two levels of references: from the transport to its selected pair, and from there to
 * both candidates. With `selectedCandidatePairId: 'P'`, the report `P` is converted by `pairOf`.
 * Without that ID or that report, `selectedPair` stays undefined and the counters are still shown.
 */
function transportOf(report: Report, reports: RTCStatsReport): StatisticsTransport {
  const { id, iceState, bytesSent, bytesReceived, selectedCandidatePairChanges } = report
  const { iceRole, packetsSent, packetsReceived } = report
  const pair = find(reports, report.selectedCandidatePairId)
  const selectedPair = pair && pairOf(pair, reports)
  const counts = { bytesSent, bytesReceived, selectedCandidatePairChanges, packetsSent, packetsReceived }
  return { id, iceState, iceRole, selectedPair, ...counts }
}

/**
 * A selected pair is converted twice per sample, once for its transport and once for the list of
 * pairs. Compare the two by `id`, not by identity.
 */
function pairOf({ id, state, ...ids }: Report, reports: RTCStatsReport): StatisticsCandidatePair {
  const local = candidateOf(find(reports, ids.localCandidateId))
  return { id, state, local, remote: candidateOf(find(reports, ids.remoteCandidateId)) }
}

function candidateOf(report: Report | undefined): StatisticsCandidate | undefined {
  if (!report) return undefined
  // Browsers hide some IP addresses.
  const { id, candidateType, protocol, address = null, port = null } = report
  // The defaults turn an absent value into null, so both cases read the same: a hidden address
  // with port 5 becomes `null:5`.
  return { id, candidateType, protocol, address: `${address}:${port}` }
}
