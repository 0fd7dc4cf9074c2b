import type { LiveViewStateModel } from '../../../models/camera/live_view_models'
import { OnDemandState } from '../../../models/camera/on_demand'
import { formatTimeSpan } from '../../../models/camera/time_span'

type RequestName = 'start' | 'started' | 'stop'
type Outcome = 'success' | 'failed'
type Changes<T> = Record<string, T>

interface LifeTime {
  appear: string
  disappear: string | null
}

interface Seen {
  readonly id: string
  readonly lifetime: LifeTime
  readonly [field: string]: unknown
}

type Report = { readonly id: string; readonly type: string } & Readonly<Record<string, unknown>>

const sampleEveryMs = 500

const transportFields = ['bytesSent', 'bytesReceived', 'packetsSent', 'packetsReceived', 'selectedCandidatePairChanges']
const videoFields = [
  ...['keyFramesDecoded', 'framesDropped', 'frameHeight', 'frameWidth', 'framesAssembledFromMultiplePackets'],
  ...['framesReceived', 'framesPerSecond', 'framesDecoded', 'totalInterFrameDelay', 'freezeCount'],
  ...['totalFreezesDuration', 'pauseCount', 'nackCount', 'firCount', 'pliCount', 'decoderImplementation'],
  ...['totalSquaredInterFrameDelay', 'bytesReceived'],
]

/** The phone's own time, without a zone. */
function timeText(date = new Date()): string {
  return new Date(date.getTime() - date.getTimezoneOffset() * 60_000).toISOString().slice(0, -1)
}

/** The figures of one live view: how its requests went, what the camera reported and how the connection did. */
export class LiveViewMetrics {
  readonly #id = timeText().replace('T', ' ')
  readonly #lifeTime: LifeTime = { appear: timeText(), disappear: null }
  readonly #requests: Partial<Record<RequestName, Outcome>> = {}
  readonly #answeredAt: string[] = []
  readonly #sdp: Partial<Record<'offer' | 'answer', { time: string; data: string }>> = {}
  readonly #onDemand: Changes<unknown> = {}
  readonly #rendering: Changes<boolean> = {}
  readonly #transports = new Map<string, Seen>()
  readonly #videos = new Map<string, Seen>()
  readonly #candidates = new Map<string, object>()
  readonly #pairs = new Map<string, Seen>()
  #finalDuration: string | null = null
  #timer: ReturnType<typeof setInterval> | undefined
  /** For who else wants to see the samples: asking the connection costs it something. */
  onReports: (reports: RTCStatsReport) => void = () => {}

  /** Looks at the connection twice a second. */
  watch(getStats: () => Promise<RTCStatsReport | undefined>): void {
    this.#timer = setInterval(() => {
      getStats().then(
        stats => {
          if (!stats) return
          this.sample([...stats.values()])
          this.onReports(stats)
        },
        () => {},
      )
    }, sampleEveryMs)
  }

  noteRequest(name: RequestName, outcome: Outcome): void {
    this.#requests[name] = outcome
  }

  /** When it came; what it says holds keys and addresses, and stays out of files. */
  noteSdp(kind: 'offer' | 'answer'): void {
    this.#sdp[kind] = { time: timeText(), data: '**Hidden**' }
  }

  notePoll(): void {
    this.#answeredAt.push(timeText())
  }

  noteState({ onDemandState }: LiveViewStateModel): void {
    this.#onDemand[timeText()] = OnDemandState.toWire(onDemandState)
  }

  noteRendering(isRendering: boolean): void {
    if (Object.values(this.#rendering).at(-1) !== isRendering) this.#rendering[timeText()] = isRendering
  }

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
      if (report.type === 'transport') this.#seeTransport(report, time)
      if (report.type === 'inbound-rtp' && report.kind === 'video') this.#seeVideo(report, reports, now)
      if (report.type === 'candidate-pair') this.#seePair(report, time)
      if (report.type === 'local-candidate' || report.type === 'remote-candidate') {
        const { id, candidateType: type = 'host', protocol = 'udp', address = null, port = null } = report
        put(this.#candidates, id, { id, type, protocol, address, port })
      }
    }
    const present = new Set(reports.map(({ type, id }) => `${type} ${id}`))
    const known = { transport: this.#transports, 'inbound-rtp': this.#videos, 'candidate-pair': this.#pairs }
    for (const [type, seen] of Object.entries(known)) {
      for (const { id, lifetime } of seen.values()) if (!present.has(`${type} ${id}`)) lifetime.disappear = time
    }
  }

  toJson() {
    const { start = null, stop = null, started = null } = this.#requests
    return {
      lifeTime: this.#lifeTime,
      finalDuration: this.#finalDuration,
      sdp: { offer: this.#sdp.offer ?? null, answer: this.#sdp.answer ?? null },
      id: this.#id,
      requests: { start, stop, started, pollingSuccessTime: this.#answeredAt },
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

  #seeTransport(report: Report, time: string): void {
    const former = this.#transports.get(report.id)
    put(this.#transports, report.id, {
      id: report.id,
      iceStateChanges: changed(former?.iceStateChanges, time, report.iceState ?? 'unknown'),
      lifetime: { appear: time, disappear: former?.lifetime.disappear ?? null },
      ...taken(report, transportFields, former),
    })
  }

  #seeVideo(report: Report, reports: readonly Report[], now: Date): void {
    const time = timeText(now)
    const former = this.#videos.get(report.id)
    const codec = reports.find(({ type, id }) => type === 'codec' && id === report.codecId)
    const bitrates = { ...(former?.bitrateChanges as Changes<number> | undefined) }
    const [bytes, formerBytes] = [report.bytesReceived, former?.bytesReceived]
    if (typeof bytes === 'number') {
      const last = Object.keys(bitrates).at(-1)
      if (last === undefined || typeof formerBytes !== 'number') bitrates[time] ??= 0
      else {
        const seconds = (Date.parse(time) - Date.parse(last)) / 1000
        if (seconds > 0 && bytes >= formerBytes) bitrates[time] = ((bytes - formerBytes) * 8) / seconds
      }
    }
    const fps = report.framesPerSecond
    put(this.#videos, report.id, {
      id: report.id,
      transportId: former?.transportId ?? report.transportId ?? null,
      codec: codec ? codecToJson(codec) : (former?.codec ?? null),
      lifetime: former?.lifetime ?? { appear: time, disappear: null },
      bitrateChanges: bitrates,
      ...taken(report, videoFields, former),
      fpsChanges: {
        ...(former?.fpsChanges as Changes<number> | undefined),
        ...(typeof fps === 'number' && { [time]: Math.round(fps) }),
      },
    })
  }

  #seePair(report: Report, time: string): void {
    const former = this.#pairs.get(report.id)
    put(this.#pairs, report.id, {
      id: report.id,
      localCandidateId: report.localCandidateId ?? null,
      remoteCandidateId: report.remoteCandidateId ?? null,
      stateChanges: changed(former?.stateChanges, time, report.state ?? 'unknown'),
      lifetime: former?.lifetime ?? { appear: time, disappear: null },
    })
  }
}

/** The one seen last stands last. */
function put<T>(all: Map<string, T>, id: string, seen: T): void {
  all.delete(id)
  all.set(id, seen)
}

function changed(former: unknown, time: string, value: unknown): Changes<unknown> {
  const changes = (former ?? {}) as Changes<unknown>
  return Object.values(changes).at(-1) === value ? changes : { ...changes, [time]: value }
}

const taken = (report: Report, fields: readonly string[], former: Seen | undefined) =>
  Object.fromEntries(fields.map(field => [field, report[field] ?? former?.[field] ?? null]))

const codecToJson = ({ payloadType, transportId, mimeType, clockRate = null, sdpFmtpLine }: Report) => ({
  payloadType: String(payloadType),
  transportId: String(transportId),
  mimeType: String(mimeType),
  clockRate,
  sdpFmtpLine: String(sdpFmtpLine),
})
