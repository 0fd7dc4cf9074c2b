import { BehaviorSubject } from 'rxjs'
import type { CloudProvider } from '../../../cloud/cloud_provider'
import { getCameraStates } from '../../../cloud/operations/devices'
import { getLiveViewCredentials, notifyLiveViewStarted } from '../../../cloud/operations/live_view'
import type { DeviceStatusesUseCase } from '../../../domain/devices/device_statuses_use_case'
import type { LiveViewAnalyticsUseCase } from '../../../domain/live_view/live_view_analytics'
import { longestSessionSeconds } from '../../../domain/live_view/live_view_length'
import type { LiveViewLowMinutesUseCase } from '../../../domain/live_view/live_view_minutes'
import type { LiveViewUseCase } from '../../../domain/live_view/live_view_use_case'
import { Disposables } from '../../../kernel/disposables'
import { AppFailure } from '../../../kernel/failure'
import type { Value } from '../../../kernel/state'
import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import type { CameraStatusModel } from '../../../models/camera/device_status'
import {
  isStreamState,
  type LiveViewCredentialsModel,
  type LiveViewStateModel,
} from '../../../models/camera/live_view_models'
import type { OnDemandState } from '../../../models/camera/on_demand'
import { blockSeconds, ContinueRule } from './continue_rule'
import type { LiveViewLogger } from './live_view_logger'
import type { LiveViewMetrics } from './live_view_metrics'
import { LiveViewReports, type WayOut } from './live_view_reports'
import type { LiveViewStatePoller } from './live_view_state_poller'
import type { LiveViewStatisticsBloc, RequestStats } from './live_view_statistics_bloc'
import { type LiveViewOnDemandEvent, LiveViewOnDemandStateMachine } from './on_demand_state_machine'
import type { LiveViewRtcConnection } from './rtc_connection'
import type { VideoPicture } from './video_picture'
import { VideoTimer, watchedSecondMs } from './video_timer'
import { LiveViewConnectingTimeoutController, LiveViewReconnectTimeoutController, RenderingWatchdog } from './watchdogs'

/** Why a live view is over; the user hears what follows from it. */
export type LiveViewEnd =
  | 'failed'
  | 'alreadyStarted'
  | 'outOfMinutes'
  | 'sessionOver'
  | 'left10minutes'
  | 'left5minutes'
  | 'lowBattery'
  | 'lineLost'
  | 'cameraStopped'
  | 'timeout'

type LiveViewRtcConnectionState = 'close' | 'active' | 'reconnecting'

const answerPatienceMs = 30_000
const mostReconnects = 3
const reconnectPauseMs = 2000
const statusEverySeconds = 30
const busyCode = 'ODStateNotSupported'

export interface LiveViewParts {
  readonly cloud: Pick<CloudProvider, 'send'>
  readonly liveViews: LiveViewUseCase
  readonly statuses: Pick<DeviceStatusesUseCase, 'getStatuses'>
  readonly minutes: Pick<LiveViewLowMinutesUseCase, 'dueWarning'>
  readonly connection: LiveViewRtcConnection
  readonly poller: LiveViewStatePoller
  readonly picture: VideoPicture
  readonly logger: LiveViewLogger
  readonly metrics: LiveViewMetrics
  readonly statistics: LiveViewStatisticsBloc
  readonly analytics: LiveViewAnalyticsUseCase
  /** An answer that is still on its way when the page opens. Nobody is to be called with an empty battery. */
  readonly isBatteryTooLow: Promise<boolean>
}

/**
 * One live view of one camera, from the first question to the last word: it connects, has the camera start, counts what
 * is watched, connects again when the line breaks, and tells once why it is over. However it ends, a camera that was
 * started is stopped once.
 */
export class LiveViewBloc {
  readonly timer = new VideoTimer()
  readonly reports: LiveViewReports
  readonly sessionSeconds: number
  /** Asks from time to time whether the user still watches. */
  readonly continuing = new ContinueRule(blocks => {
    // The last block ends with the session.
    if (blocks * blockSeconds === this.sessionSeconds || this.#isStopped) return
    this.reports.left('unanswered', this.#status.value)
    void this.#endWithMinutes(false)
  })
  readonly #connectionState = new BehaviorSubject<LiveViewRtcConnectionState>('close')
  readonly #status = new BehaviorSubject<CameraStatusModel | undefined>(undefined)
  readonly #ended = new BehaviorSubject<LiveViewEnd | undefined>(undefined)
  readonly #opened = new Disposables()
  readonly #machine = new LiveViewOnDemandStateMachine((event, state) => this.#onCamera(event, state))
  readonly #lost = new LiveViewReconnectTimeoutController(() => this.#end('lineLost'))
  readonly #stuck: LiveViewConnectingTimeoutController | undefined
  readonly #blind: RenderingWatchdog
  #credentials: Promise<LiveViewCredentialsModel> | undefined
  /** The one request to start. It fails when the cloud says no. */
  #start: Promise<void> | undefined
  #isAccepted = false
  #isStopped = false
  #isBegun = false
  #connectingSince: number | undefined
  #reconnects = 0
  #timers = new Set<ReturnType<typeof setTimeout>>()
  #answerTimer: ReturnType<typeof setTimeout> | undefined

  constructor(
    readonly camera: AppCameraModel,
    /** Of the plan, when the page opened. */
    private readonly secondsInPlan: number,
    private readonly parts: LiveViewParts,
    isReconnectStable: boolean,
  ) {
    const { poller, picture, metrics, connection, liveViews } = parts
    this.sessionSeconds = longestSessionSeconds(camera)
    const figures = () => ({ secondsLeft: this.secondsLeft, watchedSeconds: this.timer.seconds.value })
    this.reports = new LiveViewReports(parts.analytics, camera, figures)
    this.#stuck = isReconnectStable ? new LiveViewConnectingTimeoutController(() => this.#reconnect()) : undefined
    this.#blind = new RenderingWatchdog(isReconnectStable ? 8000 : 3000, () => void this.#onBlind())
    poller.onAnswer = () => metrics.notePoll()
    metrics.watch(() => connection.getStats())
    this.#opened.add(poller.state.subscribe(state => state && this.#onPolled(state)))
    this.#opened.add(picture.state.subscribe(({ isRendering }) => this.#onRendering(isRendering)))
    this.#opened.add(this.timer.seconds.subscribe(seconds => void this.#onSecond(seconds)))
    this.#opened.add(liveViews.register({ stop: () => this.stop() }))
    this.reports.loading()
  }

  get connectionState(): Value<LiveViewRtcConnectionState> {
    return this.#connectionState
  }

  /** Renewed while watching. */
  get status(): Value<CameraStatusModel | undefined> {
    return this.#status
  }

  /** Set once. */
  get ended(): Value<LiveViewEnd | undefined> {
    return this.#ended
  }

  get secondsLeft(): number {
    return this.secondsInPlan - this.timer.seconds.value
  }

  /** Calls the camera. Once is enough. */
  begin(): void {
    if (this.#isBegun) return
    this.#isBegun = true
    this.parts.poller.start()
    this.#machine.start(this.camera.onDemandState ?? 'off')
  }

  /** Nobody has to wait for it. */
  stop(isAutoFinish = false): void {
    if (this.#isStopped) return
    this.#isStopped = true
    this.parts.logger.log(`LiveViewBloc: stopStream(after5Minutes:${isAutoFinish})`)
    this.timer.stop()
    this.#machine.dispose()
    for (const watchdog of [this.#lost, this.#stuck, this.#blind]) watchdog?.dispose()
    for (const timer of this.#timers) clearTimeout(timer)
    clearTimeout(this.#answerTimer)
    this.parts.connection.close()
    this.#connectionState.next('close')
    this.parts.metrics.finish(this.timer.seconds.value)
    void this.#sendStop(isAutoFinish)
  }

  /** The user has had enough, or has turned to another app. */
  leave(by: WayOut): void {
    if (this.#isStopped) return
    this.reports.left(by, this.#status.value)
    this.stop()
  }

  /** What the minutes that are left mean for the user; nothing before a picture was seen. */
  async endByMinutes(): Promise<LiveViewEnd | undefined> {
    if (!this.parts.logger.videoRendered) return undefined
    if (this.secondsLeft < 1) return 'outOfMinutes'
    const due = await this.parts.minutes.dueWarning(this.camera.id, 'after', this.secondsLeft)
    if (!due) return 'sessionOver'
    return due === 'tenMinutes' ? 'left10minutes' : 'left5minutes'
  }

  dispose(): void {
    this.stop()
    this.#opened.dispose()
    this.timer.dispose()
  }

  async #sendStop(isAutoFinish: boolean): Promise<void> {
    const { liveViews, logger } = this.parts
    // The answer may still be on its way, or lost. What was refused is somebody else's view, and isn't ours to stop.
    const mayRun = await this.#start?.then(
      () => true,
      error => AppFailure.from(error).kind !== 'refused',
    )
    if (!mayRun) return
    this.#noteRequest('stop', 'progress')
    try {
      await liveViews.stop(this.camera.id, this.timer.seconds.value, isAutoFinish)
      this.#noteRequest('stop', 'success')
    } catch (error) {
      this.#noteRequest('stop', 'failed')
      logger.error('LiveViewBloc: can not stop LiveView', error)
    }
  }

  #noteRequest(name: keyof RequestStats, state: 'progress' | 'success' | 'failed'): void {
    this.parts.statistics.setRequestState({ [name]: state })
    if (state !== 'progress') this.parts.metrics.noteRequest(name, state)
  }

  #end(reason: LiveViewEnd, isAutoFinish = false): void {
    if (this.#ended.value || this.#isStopped) return
    this.parts.logger.log(`LiveViewBloc: over: ${reason}`)
    this.stop(isAutoFinish)
    this.#ended.next(reason)
  }

  async #endWithMinutes(isAutoFinish: boolean): Promise<void> {
    if (this.#isStopped) return
    this.stop(isAutoFinish)
    const reason = await this.endByMinutes()
    this.#ended.next(reason ?? 'cameraStopped')
  }

  // Connecting

  async #connect(): Promise<void> {
    const { connection, logger, picture } = this.parts
    this.#connectingSince ??= performance.now()
    const credentials = await this.#getCredentials()
    if (this.#isStopped) return
    const { region, accessKey, secretKey, channel } = credentials
    if (!region || !accessKey || !secretKey || !channel) throw new Error('The credentials are not complete')
    connection.answerReceived = false
    clearTimeout(this.#answerTimer)
    this.#answerTimer = setTimeout(() => {
      if (connection.answerReceived) return
      logger.log('LiveViewBloc: Sdp answer is still not received', 'network')
      this.reports.failed('Session Timeout')
      this.#end('timeout')
    }, answerPatienceMs)
    await connection.open(credentials, {
      onOfferSent: () => void this.#requestStart(),
      onState: state => this.#onConnection(state),
      onStream: stream => {
        if (stream.getVideoTracks().length > 0) picture.setStream(stream)
      },
    })
  }

  #getCredentials(): Promise<LiveViewCredentialsModel> {
    const ask = () => this.parts.cloud.send(getLiveViewCredentials(this.camera.id))
    const known = this.#credentials ?? ask()
    const present = known.then(credentials => {
      const { expiresAt } = credentials
      return expiresAt !== undefined && Date.now() > Date.parse(expiresAt) ? ask() : credentials
    })
    this.#credentials = present
    present.catch(() => {
      this.#credentials = undefined
    })
    return present
  }

  async #requestStart(): Promise<void> {
    if (await this.parts.isBatteryTooLow) {
      this.#end('lowBattery')
      return
    }
    if (this.#start || this.#isStopped) return
    const { logger, poller } = this.parts
    logger.log('LiveViewBloc: make a /start request')
    this.#noteRequest('start', 'progress')
    const start = this.#callCamera()
    this.#start = start
    try {
      await start
      if (this.#isStopped) return
      this.#isAccepted = true
      poller.restart()
      this.#noteRequest('start', 'success')
      logger.log('LiveViewBloc: /start request success')
    } catch (error) {
      this.#noteRequest('start', 'failed')
      logger.error('LiveViewBloc: can not start LiveView', error)
      this.#end(await this.#whyRefused(AppFailure.from(error)))
    }
  }

  async #callCamera(): Promise<void> {
    try {
      await this.parts.liveViews.start(this.camera.id)
    } catch (error) {
      // A browser sends a request again by itself when the line breaks: the camera was free, and our own first call has
      // just reached it.
      const isOurs = AppFailure.from(error).code === busyCode && (await this.#cameraState()) === 'streamRequested'
      if (!isOurs) throw error
      this.parts.liveViews.noteStarted(this.camera.id)
    }
  }

  async #cameraState(): Promise<OnDemandState | undefined> {
    const states = await this.parts.cloud.send(getCameraStates([this.camera.id])).catch(() => [])
    return states.find(each => each.physicalDeviceIdentifiers === this.camera.id)?.deviceState?.onDemandState
  }

  async #whyRefused({ kind, code }: AppFailure): Promise<LiveViewEnd> {
    if (code === 'LiveViewSubscriptionLimit') return 'outOfMinutes'
    if (kind === 'timedOut') this.reports.failed('HTTP Request Timeout')
    if (code !== busyCode) return 'failed'
    const state = await this.#cameraState()
    return state && isStreamState(state) ? 'alreadyStarted' : 'failed'
  }

  #reconnect(): void {
    if (this.#isStopped) return
    const { connection, logger, picture } = this.parts
    this.#reconnects++
    logger.log(`LiveViewBloc: reconnect (attempts: ${this.#reconnects})`)
    this.timer.pause()
    this.#setConnection('reconnecting')
    connection.close()
    // A connection that was closed says nothing more.
    for (const watchdog of [this.#lost, this.#stuck]) watchdog?.onState('closed')
    this.#blind.rest()
    picture.setStream(undefined)
    if (this.#reconnects > mostReconnects) this.#end('failed')
    else this.#connect().catch(error => this.#reconnectLater(error))
  }

  #reconnectLater(error: unknown): void {
    if (this.#isStopped) return
    this.parts.logger.error('LiveViewBloc: can not connect again', error)
    this.#timers.add(setTimeout(() => this.#reconnect(), reconnectPauseMs))
  }

  #onConnection(state: RTCPeerConnectionState): void {
    if (this.#isStopped) return
    this.#lost.onState(state)
    this.#stuck?.onState(state)
    if (state === 'connected') {
      this.#blind.onConnected(this.parts.picture.isRendering)
      this.#setConnection('active')
      this.timer.resume()
    }
    if (state === 'disconnected') {
      this.#blind.rest()
      this.timer.pause()
      this.#setConnection('reconnecting')
    }
    if (state === 'failed') this.#reconnect()
  }

  #setConnection(state: LiveViewRtcConnectionState): void {
    if (state === this.#connectionState.value) return
    this.#connectionState.next(state)
    if (state === 'reconnecting') this.reports.froze()
  }

  /** The figures tell later why there was nothing to see. */
  async #onBlind(): Promise<void> {
    const { connection, logger } = this.parts
    const stats = await connection.getStats().catch(() => undefined)
    for (const report of stats?.values() ?? []) {
      if (report.type !== 'inbound-rtp' || report.kind !== 'video') continue
      const { framesReceived, framesDecoded, bytesReceived } = report
      logger.log(`No picture: received=${framesReceived} decoded=${framesDecoded} bytes=${bytesReceived}`, 'media')
    }
    if (!this.parts.picture.isRendering) this.#reconnect()
  }

  // Watching

  #onRendering(isRendering: boolean): void {
    const { metrics, logger, cloud } = this.parts
    metrics.noteRendering(isRendering)
    if (!isRendering || this.#isStopped) return
    logger.videoRendered = true
    this.#blind.rest()
    this.#reconnects = 0
    this.#setConnection('active')
    if (this.timer.isActive) return
    const connectingMs = performance.now() - (this.#connectingSince ?? performance.now())
    logger.log(`LiveViewBloc: first picture after ${Math.round(connectingMs)} ms`)
    this.timer.start(watchedSecondMs(connectingMs, this.sessionSeconds))
    this.#noteRequest('started', 'progress')
    cloud.send(notifyLiveViewStarted(this.camera.id)).then(
      () => this.#noteRequest('started', 'success'),
      () => this.#noteRequest('started', 'failed'),
    )
    this.reports.started()
  }

  async #onSecond(seconds: number): Promise<void> {
    if (seconds === 0) return
    if (seconds >= this.sessionSeconds || this.secondsLeft <= 0) return this.#endWithMinutes(true)
    if (this.sessionSeconds > blockSeconds) this.continuing.onSecond(seconds)
    if (seconds % statusEverySeconds !== 0) return
    try {
      const { cameraStatuses } = await this.parts.statuses.getStatuses([this.camera.id])
      if (!this.#isStopped) this.#status.next(cameraStatuses[0])
    } catch (error) {
      this.parts.logger.log(`LiveViewBloc: no status: ${error}`)
    }
  }

  // What the camera reports

  #onPolled(state: LiveViewStateModel): void {
    if (this.#isStopped) return
    this.parts.metrics.noteState(state)
    if (this.#connectingSince !== undefined && !this.#isAccepted) return
    if (state.onDemandState === 'streamFailed' && this.#isAccepted) {
      this.reports.cameraError(state.onDemandError, this.parts.picture.isRendering)
    }
    this.#machine.hear(state)
  }

  #onCamera(event: LiveViewOnDemandEvent, state: OnDemandState): void {
    this.parts.logger.log(`LiveViewBloc: received ${event}`)
    // Until the cloud has accepted the start, everything else tells of a view before this one.
    if (event !== 'init' && !this.#isAccepted) return
    switch (event) {
      case 'init':
        this.#connect().catch(error => {
          this.parts.logger.error('LiveViewBloc: can not start LiveView', error)
          this.#end('failed')
        })
        return
      case 'started':
        return
      case 'restartRequired':
        this.#start = undefined
        this.#isAccepted = false
        void this.#requestStart()
        return
      case 'stopped':
        // Near its end the session was just over.
        if (this.timer.seconds.value > this.sessionSeconds - 60) void this.#endWithMinutes(false)
        else this.#end('cameraStopped')
        return
      case 'failedLowBatteryDay':
      case 'failedLowBatteryNight':
        this.#end('lowBattery')
        return
      case 'outOfMinutes':
        this.#end('outOfMinutes')
        return
      case 'timeout':
        this.reports.failed('Session Timeout')
        this.#end('timeout')
        return
      case 'wrongState':
        if (state === 'disconnect' && !this.parts.picture.isRendering) this.reports.failed('Offline')
        this.#end('failed')
        return
      case 'startingFailed':
        this.#end('failed')
        return
    }
  }
}
