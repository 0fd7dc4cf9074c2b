/*
 * Gathers what happens during a live view and turns it into one plain object for the log. A timer
 * passes the WebRTC statistics to the sampling method, which picks out transports, incoming
 * videos, candidate pairs and candidates, and then marks tracked entries that a sample lacks as
 * gone. An entry is rebuilt from the new report and the previous entry, which is how change
 * histories grow from sample to sample. Requests, polls, camera states and rendering are recorded
 * by separate calls as they happen.
 */
import { OnDemandState } from '../../../models/camera/current_camera_activity'
import type { LiveViewStateModel } from '../../../models/camera/live_view_models'
import { formatTimeSpan } from '../../../models/camera/time_span'

type RequestName = 'start' | 'started' | 'stop'
type Outcome = 'success' | 'failed'
/**
 * The keys are times from timeText. They aren't integer-like, so objects keep them in insertion
 * order, and the last value is the latest change.
 */
type Changes<T> = Record<string, T>

interface LifeTime {
  appear: string
  disappear: string | null
}

/**
 * The lifetime object itself is changed when the report disappears. The other fields are unknown,
 * so a value read back from a previous entry needs a check or a cast.
 */
interface TrackedReport {
  readonly id: string
  readonly lifetime: LifeTime
  readonly [field: string]: unknown
}

type Report = { readonly id: string; readonly type: string } & Readonly<Record<string, unknown>>

const sampleEveryMs = 500

const transportFields = ['bytesSent', 'bytesReceived', 'packetsSent', 'packetsReceived', 'selectedCandidatePairChanges']
/**
 * Besides being logged, bytesReceived is read back from the previous entry to calculate the
 * bitrate. Without it in this list, each bitrate would be 0.
 */
const videoFields = [
  ...['keyFramesDecoded', 'framesDropped', 'frameHeight', 'frameWidth', 'framesAssembledFromMultiplePackets'],
  ...['framesReceived', 'framesPerSecond', 'framesDecoded', 'totalInterFrameDelay', 'freezeCount'],
  ...['totalFreezesDuration', 'pauseCount', 'nackCount', 'firCount', 'pliCount', 'decoderImplementation'],
  ...['totalSquaredInterFrameDelay', 'bytesReceived'],
]

/** The phone's local time without a time zone. */
function timeText(date = new Date()): string {
  // toISOString writes UTC, so the date is first shifted by the offset: at UTC+2 the offset is
  // -120 minutes, and 10:00 UTC becomes 12:00. The slice drops the "Z", which would be untrue
  // after the shift.
  return new Date(date.getTime() - date.getTimezoneOffset() * 60_000).toISOString().slice(0, -1)
}

/**
 * Metrics of a live view: the results of its requests, the states that the camera reported, and connection statistics.
 */
export class LiveViewMetrics {
  readonly #id = timeText().replace('T', ' ')
  readonly #lifeTime: LifeTime = { appear: timeText(), disappear: null }
  readonly #requests: Partial<Record<RequestName, Outcome>> = {}
  readonly #polledAt: string[] = []
  readonly #sdp: Partial<Record<'offer' | 'answer', { time: string; data: string }>> = {}
  readonly #onDemand: Changes<unknown> = {}
  readonly #rendering: Changes<boolean> = {}
  readonly #transports = new Map<string, TrackedReport>()
  readonly #videos = new Map<string, TrackedReport>()
  readonly #candidates = new Map<string, object>()
  readonly #pairs = new Map<string, TrackedReport>()
  #finalDuration: string | null = null
  #timer: ReturnType<typeof setInterval> | undefined
  /**
   * Called with the connection's statistics, so that nobody else has to request them: a second request would cost
   * performance.
   */
  onStats: (reports: RTCStatsReport) => void = () => {}

  /** Reads the connection's statistics twice a second. */
  watch(getStats: () => Promise<RTCStatsReport | undefined>): void {
    this.#timer = setInterval(() => {
      getStats().then(
        stats => {
          // Without statistics, nothing is sampled, so tracked entries aren't marked as gone. A
          // failed request is skipped in the same way, and the next tick tries again.
          if (!stats) return
          this.sample([...stats.values()])
          this.onStats(stats)
        },
        () => {},
      )
    }, sampleEveryMs)
  }

  recordRequest(name: RequestName, outcome: Outcome): void {
    this.#requests[name] = outcome
  }

  /**
   * Records when a WebRTC session description was sent or received. Its text isn't recorded, since it contains keys and
   * addresses.
   */
  recordSdp(kind: 'offer' | 'answer'): void {
    this.#sdp[kind] = { time: timeText(), data: '**Hidden**' }
  }

  recordPoll(): void {
    this.#polledAt.push(timeText())
  }

  recordState({ onDemandState }: LiveViewStateModel): void {
    this.#onDemand[timeText()] = OnDemandState.toWire(onDemandState)
  }

  recordRendering(isRendering: boolean): void {
    // Only a change adds an entry. The first call always does, because the last value of an empty
    // record is undefined.
    if (Object.values(this.#rendering).at(-1) !== isRendering) this.#rendering[timeText()] = isRendering
  }

  /**
   * Until this is called, the duration and the end of the lifetime are null in the JSON. For
   * example, 299 seconds become "00:04:59".
   */
  finish(watchedSeconds: number): void {
    this.#lifeTime.disappear = timeText()
    this.#finalDuration = formatTimeSpan(watchedSeconds)
  }

  dispose(): void {
    clearInterval(this.#timer)
  }

  sample(reports: readonly Report[], now = new Date()): void {
    const time = timeText(now)
    for (const report of reports) {
      if (report.type === 'transport') this.#trackTransport(report, time)
      if (report.type === 'inbound-rtp' && report.kind === 'video') this.#trackVideo(report, reports, now)
      if (report.type === 'candidate-pair') this.#trackPair(report, time)
      if (report.type === 'local-candidate' || report.type === 'remote-candidate') {
        // The defaults replace only undefined fields. Candidates have no lifetime, so they stay in
        // the list once seen.
        const { id, candidateType: type = 'host', protocol = 'udp', address = null, port = null } = report
        put(this.#candidates, id, { id, type, protocol, address, port })
      }
    }
    const reported = new Set(reports.map(({ type, id }) => `${type} ${id}`))
    // These keys must equal the type names in the statistics, since they are compared with "type
    // id" texts such as "inbound-rtp V".
    const tracked = { transport: this.#transports, 'inbound-rtp': this.#videos, 'candidate-pair': this.#pairs }
    for (const [type, seen] of Object.entries(tracked)) {
      for (const { id, lifetime } of seen.values()) if (!reported.has(`${type} ${id}`)) lifetime.disappear = time
    }
  }

  /**
   * Can be called at any time, also repeatedly while the live view runs. Some parts are the live
   * objects rather than copies, so a caller who needs a snapshot has to serialize the result at
   * once.
   */
  toJson() {
    const { start = null, stop = null, started = null } = this.#requests
    return {
      lifeTime: this.#lifeTime,
      finalDuration: this.#finalDuration,
      sdp: { offer: this.#sdp.offer ?? null, answer: this.#sdp.answer ?? null },
      id: this.#id,
      requests: { start, stop, started, pollingSuccessTime: this.#polledAt },
      rtcStats: {
        transports: [...this.#transports.values()],
        inboundRtpVideos: [...this.#videos.values()],
        candidates: [...this.#candidates.values()],
        candidatePairs: [...this.#pairs.values()],
      },
      onDemand: this.#onDemand,
      isVideoRendering: this.#rendering,
    }
  }

  #trackTransport(report: Report, time: string): void {
    const previous = this.#transports.get(report.id)
    put(this.#transports, report.id, {
      id: report.id,
      iceStateChanges: withChange(previous?.iceStateChanges, time, report.iceState ?? 'unknown'),
      lifetime: { appear: time, disappear: previous?.lifetime.disappear ?? null },
      ...pickFields(report, transportFields, previous),
    })
  }

  #trackVideo(report: Report, reports: readonly Report[], now: Date): void {
    const time = timeText(now)
    const previous = this.#videos.get(report.id)
    // A codec is a separate report of the same sample, linked by its id. If it's absent, the codec
    // of the previous entry is kept.
    const codec = reports.find(({ type, id }) => type === 'codec' && id === report.codecId)
    const bitrates = { ...(previous?.bitrateChanges as Changes<number> | undefined) }
    const [bytes, previousBytes] = [report.bytesReceived, previous?.bytesReceived]
    if (typeof bytes === 'number') {
      const last = Object.keys(bitrates).at(-1)
      if (last === undefined || typeof previousBytes !== 'number') bitrates[time] ??= 0
      else {
        const seconds = (Date.parse(time) - Date.parse(last)) / 1000
        // Bytes times 8 gives bits per second: from 1000 to 3000 bytes within 2 seconds is 8000. A
        // counter that went down or a time that didn't advance adds no entry, which avoids
        // negative rates and a division by zero.
        if (seconds > 0 && bytes >= previousBytes) bitrates[time] = ((bytes - previousBytes) * 8) / seconds
      }
    }
    const fps = report.framesPerSecond
    // The lifetime object is carried over, so the first appearance survives later samples. The
    // frame rate gets an entry for each sample that has one, rounded, even if it's unchanged.
    put(this.#videos, report.id, {
      id: report.id,
      transportId: previous?.transportId ?? report.transportId ?? null,
      codec: codec ? codecToJson(codec) : (previous?.codec ?? null),
      lifetime: previous?.lifetime ?? { appear: time, disappear: null },
      bitrateChanges: bitrates,
      ...pickFields(report, videoFields, previous),
      fpsChanges: {
        ...(previous?.fpsChanges as Changes<number> | undefined),
        ...(typeof fps === 'number' && { [time]: Math.round(fps) }),
      },
    })
  }

  #trackPair(report: Report, time: string): void {
    const previous = this.#pairs.get(report.id)
    put(this.#pairs, report.id, {
      id: report.id,
      localCandidateId: report.localCandidateId ?? null,
      remoteCandidateId: report.remoteCandidateId ?? null,
      stateChanges: withChange(previous?.stateChanges, time, report.state ?? 'unknown'),
      lifetime: previous?.lifetime ?? { appear: time, disappear: null },
    })
  }
}

/** Adds or replaces an entry, and moves it to the end, so that the entries are in the order of their last update. */
function put<T>(all: Map<string, T>, id: string, entry: T): void {
  all.delete(id)
  all.set(id, entry)
}

/**
 * Returns the same object if the latest value is equal, otherwise a copy with one more entry:
 * "in-progress", "succeeded", "succeeded" leaves two entries.
 */
function withChange(previous: unknown, time: string, value: unknown): Changes<unknown> {
  const changes = (previous ?? {}) as Changes<unknown>
  return Object.values(changes).at(-1) === value ? changes : { ...changes, [time]: value }
}

/**
 * A field missing from this report keeps its previous value, and is null if it was never reported.
 * A reported 0 counts as a value.
 */
const pickFields = (report: Report, fields: readonly string[], previous: TrackedReport | undefined) =>
  Object.fromEntries(fields.map(field => [field, report[field] ?? previous?.[field] ?? null]))

const codecToJson = ({ payloadType, transportId, mimeType, clockRate = null, sdpFmtpLine }: Report) => ({
  payloadType: String(payloadType),
  transportId: String(transportId),
  mimeType: String(mimeType),
  clockRate,
  sdpFmtpLine: String(sdpFmtpLine),
})
