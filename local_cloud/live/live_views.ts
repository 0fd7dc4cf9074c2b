import { randomBytes } from 'node:crypto'
import { waitMilliseconds } from '../../src/utils/wait_milliseconds'
import type { Cloud } from '../cloud'
import { ownState, Refusal } from '../family'
import type { Device } from '../world/device'
import { awsSignature, type Signed } from './aws_signature'
import { startCamera, type ViewerCandidate, Viewing } from './viewing'

/** Simulated behavior of all cameras, for tests and manual checks. */
export interface LiveSwitches {
  /** Milliseconds until a camera answers a viewer's connection request. Null means never. */
  readonly answersAfterMs: number | null
  readonly hasPicture: boolean
  /** Whether all packets between cameras and viewers are lost. */
  readonly isLineCut: boolean
  /** Whether cameras ignore requests to rotate. */
  readonly isStuck: boolean
}

/** Number of current viewers, and a log of the app's requests, for tests. */
export interface LiveViewAccount {
  readonly viewers: number
  readonly told: readonly { readonly what: string; readonly body: unknown }[]
}

interface Access {
  readonly device: Device
  readonly secretKey: string
  readonly sessionToken: string
}

const region = 'us-west-2'
const maxSignatureAgeMs = 299_000
const finished = 'StreamFinished'
const sitesWithClip = ['pond', 'trail', 'ridge', 'feeder']

const isReachable = ({ traits }: Device) => !traits.has('no signal') && !traits.has('silent for weeks')

/** Sends a signaling message from the camera to a viewer. */
export type Tell = (messageType: 'SDP_ANSWER' | 'ICE_CANDIDATE', payload: object) => void

/** The live views of a local cloud: credentials of viewers, simulated cameras, and a log of the app's requests. */
class LiveViews {
  readonly told: LiveViewAccount['told'][number][] = []
  readonly zones = new Map<Device, { zone: number; target?: number }>()
  switches: LiveSwitches = { answersAfterMs: 0, hasPicture: true, isLineCut: false, isStuck: false }
  readonly #access = new Map<string, Access>()
  readonly #viewings = new Map<string, { readonly viewing: Viewing; readonly device: Device }>()

  #nextCamera: ReturnType<typeof startCamera> | undefined

  constructor(private readonly cloud: Cloud) {
    cloud.closeFunctions.add(() => this.#endAll())
  }

  get account(): LiveViewAccount {
    return { viewers: this.#viewings.size, told: this.told }
  }

  change(switches: Partial<LiveSwitches>): void {
    this.switches = { ...this.switches, ...switches }
    for (const { viewing } of this.#viewings.values()) viewing.line.isCut = this.switches.isLineCut
  }

  /** Makes all cameras with a live view report this state. */
  report(state: string, error = 'None'): void {
    for (const device of this.cloud.world.devices) {
      if (device.onDemandState === 'StreamRequested' || device.onDemandState === 'StreamStarted') {
        device.onDemandState = state
        device.onDemandError = error
      }
    }
  }

  issueCredentials(device: Device) {
    this.#nextCamera ??= startCamera()
    const accessKey = `ASIA${randomBytes(8).toString('hex').toUpperCase()}`
    const [secretKey, sessionToken] = [randomBytes(30).toString('base64'), randomBytes(60).toString('base64')]
    this.#access.set(accessKey, { device, secretKey, sessionToken })
    const expiresAt = new Date(Date.now() + 3_600_000).toISOString()
    return { region, accessKey, secretKey, channel: `cam-${device.id}`, sessionToken, expiresAt }
  }

  /**
   * Checks a signed request and returns the device that it's for. Throws a `Refusal` if the signature is wrong or too
   * old.
   */
  check(credential: string, signature: string, signed: Omit<Signed, 'region'>): Device {
    const [accessKey = '', day, ofRegion = ''] = credential.split('/')
    const access = this.#access.get(accessKey)
    const { time } = signed
    const at = Date.parse(time.replace(/(....)(..)(..)T(..)(..)(..)Z/, '$1-$2-$3T$4:$5:$6Z'))
    const isFresh = Math.abs(Date.now() - at) <= maxSignatureAgeMs && time.startsWith(day ?? '?')
    const isValid = access && awsSignature(access.secretKey, { ...signed, region: ofRegion }) === signature
    if (!access || !isFresh || !isValid) throw new Refusal(403, 'InvalidSignatureException')
    return access.device
  }

  start(device: Device): void {
    device.onDemandState = 'StreamRequested'
    device.onDemandError = 'None'
    if (isReachable(device)) return
    this.cloud.later(() => {
      if (device.onDemandState === 'StreamRequested') device.onDemandState = 'StreamRequestTimeout'
    }, 8)
  }

  stop(device: Device, watchedSeconds: number): void {
    if (device.plan) device.plan.liveSecondsUsed += watchedSeconds
    device.onDemandState = 'StreamStopRequested'
    this.cloud.later(() => this.#finish(device))
  }

  rotate(device: Device, target: number): void {
    if (this.switches.isStuck) return
    const zone = this.zones.get(device)?.zone ?? 1
    this.zones.set(device, { zone, target })
    this.cloud.later(() => this.zones.set(device, { zone: target }), 2)
  }

  /** Handles the WebRTC offer of a viewer. The camera answers the offer once the app has requested the live view. */
  async connectViewer(device: Device, viewer: string, offer: string, sendSignal: Tell): Promise<void> {
    this.disconnectViewer(viewer)
    const { answersAfterMs, hasPicture, isLineCut } = this.switches
    if (answersAfterMs === null || !isReachable(device)) return
    const camera = this.#nextCamera ?? startCamera()
    this.#nextCamera = undefined
    const viewing = new Viewing(camera, {
      site: sitesWithClip.includes(device.site ?? '') ? (device.site ?? '') : 'trail',
      hasPicture,
      onAnswer: sdp => sendSignal('SDP_ANSWER', { sdp, type: 'answer' }),
      onCandidate: (candidate: ViewerCandidate) => sendSignal('ICE_CANDIDATE', candidate),
      onConnected: () => {
        if (device.onDemandState === 'StreamRequested') device.onDemandState = 'StreamStarted'
      },
    })
    viewing.line.isCut = isLineCut
    this.#viewings.set(viewer, { viewing, device })
    await waitMilliseconds(answersAfterMs)
    const isAwake = () => device.onDemandState === 'StreamRequested' || device.onDemandState === 'StreamStarted'
    while (!isAwake() && this.#viewings.get(viewer)?.viewing === viewing) {
      await waitMilliseconds(20)
    }
    if (this.#viewings.get(viewer)?.viewing === viewing) viewing.answer(offer)
  }

  /**
   * Disconnects a viewer. A camera without viewers ends its live view after a while, even without a request to stop.
   */
  disconnectViewer(viewer: string): void {
    const ended = this.#viewings.get(viewer)
    if (!ended) return
    this.#viewings.delete(viewer)
    ended.viewing.close()
    this.cloud.later(() => {
      const isWatched = [...this.#viewings.values()].some(({ device }) => device === ended.device)
      if (!isWatched && ended.device.onDemandState === 'StreamStarted') this.#finish(ended.device)
    }, 20)
  }

  #finish(device: Device): void {
    device.onDemandState = finished
  }

  #endAll(): void {
    for (const { viewing } of this.#viewings.values()) viewing.close()
    this.#viewings.clear()
    this.#nextCamera?.kill('SIGKILL')
    this.#nextCamera = undefined
  }
}

export const liveViewsOf = ownState(cloud => new LiveViews(cloud))
