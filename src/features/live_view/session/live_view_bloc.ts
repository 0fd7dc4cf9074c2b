import { BehaviorSubject } from 'rxjs'
import { getCameraStates } from '../../../cloud/api_calls/devices'
import { getLiveViewCredentials, notifyLiveViewStarted } from '../../../cloud/api_calls/live_view'
import type { CloudProvider } from '../../../cloud/cloud_provider'
import type { DeviceStatusesUseCase } from '../../../domain/devices/device_statuses_use_case'
import type { LiveViewAnalyticsUseCase } from '../../../domain/live_view/live_view_analytics'
import { maxSessionSeconds } from '../../../domain/live_view/live_view_duration'
import type { LiveViewLowMinutesUseCase } from '../../../domain/live_view/live_view_minutes'
import type { LiveViewUseCase } from '../../../domain/live_view/live_view_use_case'
import { DisposableResources } from '../../../kernel/disposables'
import { AppFailure } from '../../../kernel/failure'
import type { ObservableValue } from '../../../kernel/state'
import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import type { OnDemandState } from '../../../models/camera/current_camera_activity'
import type { CameraStatusModel } from '../../../models/camera/device_status'
import {
  isStreamState,
  type LiveViewCredentialsModel,
  type LiveViewStateModel,
} from '../../../models/camera/live_view_models'
import type { LiveViewObstacle } from '../live_view_routes'
import type { LivePictureState, LiveVideoStreamStore } from './live_video_stream_store'
import { blockSeconds, LiveViewContinuationController } from './live_view_continuation_controller'
import type { LiveViewLogger } from './live_view_logger'
import type { LiveViewMetrics } from './live_view_metrics'
import { type LiveViewLifecycleEvent, LiveViewOnDemandStateMachine } from './live_view_on_demand_state_machine'
import { type LiveViewExitMethod, LiveViewSessionAnalytics } from './live_view_session_analytics'
import type { LiveViewStatePoller } from './live_view_state_poller'
import type { LiveViewStatisticsBloc, RequestStats } from './live_view_statistics_bloc'
import {
  LiveViewConnectingTimeoutController,
  LiveViewReconnectTimeoutController,
  LiveViewVideoStartTimeoutController,
} from './live_view_timeout_controllers'
import type { LiveViewRtcConnection } from './rtc_connection'
import { formatVideoDiagnostics } from './video_diagnostics'
import { getLiveViewTimerIntervalMs, VideoTimer } from './video_timer'

/** Why a live view has ended. Determines the message that the user sees. */
export type LiveViewEndReason =
  | 'failed'
  | 'alreadyStarted'
  | 'outOfMinutes'
  | 'sessionOver'
  | 'left10minutes'
  | 'left5minutes'
  | 'lowBattery'
  | 'connectionLost'
  | 'cameraStopped'
  | 'accessLost'
  | 'timeout'

type LiveViewRtcConnectionState = 'close' | 'active' | 'reconnecting'

const answerTimeoutMs = 30_000
const maxReconnects = 3
const reconnectPauseMs = 2000
const statusEverySeconds = 30
const busyCode = 'ODStateNotSupported'

export interface LiveViewDependencies {
  readonly cloud: Pick<CloudProvider, 'send'>
  readonly liveViews: LiveViewUseCase
  readonly statuses: Pick<DeviceStatusesUseCase, 'getStatuses'>
  readonly minutes: Pick<LiveViewLowMinutesUseCase, 'dueWarning'>
  readonly connection: LiveViewRtcConnection
  readonly poller: LiveViewStatePoller
  readonly picture: LiveVideoStreamStore
  readonly logger: LiveViewLogger
  readonly metrics: LiveViewMetrics
  readonly statistics: LiveViewStatisticsBloc
  readonly analytics: LiveViewAnalyticsUseCase
  /** What prevents the live view. This is a promise, since the page may open before the server has answered. */
  readonly obstacle: Promise<LiveViewObstacle | undefined>
}

/**
 * A live view of a camera: connects, starts the camera, counts the watched seconds, reconnects after errors, and
 * reports once why it has ended. However it ends, a started camera is stopped.
 */
export class LiveViewBloc {
  readonly timer = new VideoTimer()
  readonly analytics: LiveViewSessionAnalytics
  readonly sessionSeconds: number
  /** Asks from time to time whether the user is still watching. */
  readonly continuePrompt = new LiveViewContinuationController(blocks => {
    // The user hasn't confirmed for five minutes that they're still watching, so end the live view. If its maximum
    // duration is over anyway, `#onSecond` ends it.
    if (blocks * blockSeconds === this.sessionSeconds || this.#isStopped) return
    this.analytics.left('unanswered', this.#status.value)
    void this.#endWithMinutes(false)
  })
  readonly #connectionState = new BehaviorSubject<LiveViewRtcConnectionState>('close')
  readonly #status = new BehaviorSubject<CameraStatusModel | undefined>(undefined)
  readonly #ended = new BehaviorSubject<LiveViewEndReason | undefined>(undefined)
  readonly #disposables = new DisposableResources()
  readonly #stateMachine = new LiveViewOnDemandStateMachine((event, state) => this.#onCameraEvent(event, state))
  readonly #reconnectTimeout = new LiveViewReconnectTimeoutController(() => this.#end('connectionLost'))
  readonly #connectingTimeout: LiveViewConnectingTimeoutController | undefined
  readonly #renderingTimeout: LiveViewVideoStartTimeoutController
  #credentials: Promise<LiveViewCredentialsModel> | undefined
  /** The request to start the camera. Rejects if it fails. */
  #start: Promise<void> | undefined
  #isAccepted = false
  #isStopped = false
  #hasStarted = false
  #connectingSince: number | undefined
  #reconnects = 0
  #timers = new Set<ReturnType<typeof setTimeout>>()
  #answerTimer: ReturnType<typeof setTimeout> | undefined

  constructor(
    readonly camera: AppCameraModel,
    /** The live view time that was left in the camera's plan when the page opened, in seconds. */
    private readonly secondsInPlan: number,
    private readonly services: LiveViewDependencies,
    isReconnectStable: boolean,
  ) {
    const { poller, picture, metrics, connection, liveViews } = services
    this.sessionSeconds = maxSessionSeconds(camera)
    const getTimes = () => ({ secondsLeft: this.secondsLeft, watchedSeconds: this.timer.seconds.value })
    this.analytics = new LiveViewSessionAnalytics(services.analytics, camera, getTimes)
    this.#connectingTimeout = isReconnectStable
      ? new LiveViewConnectingTimeoutController(() => this.#reconnect())
      : undefined
    this.#renderingTimeout = new LiveViewVideoStartTimeoutController(
      isReconnectStable ? 8000 : 3000,
      () => void this.#onNoPicture(),
    )
    poller.onAnswer = () => metrics.recordPoll()
    poller.onAccessLost = () => this.#end('accessLost')
    metrics.watch(() => connection.getStats())
    this.#disposables.add(poller.state.subscribe(state => state && this.#onPolled(state)))
    this.#disposables.add(picture.state.subscribe(state => this.#onPicture(state)))
    this.#disposables.add(this.timer.seconds.subscribe(seconds => void this.#onSecond(seconds)))
    this.#disposables.add(liveViews.register({ stop: () => this.stop() }))
    this.analytics.loading()
  }

  get connectionState(): ObservableValue<LiveViewRtcConnectionState> {
    return this.#connectionState
  }

  /** The camera's signal and battery, updated during the live view. */
  get status(): ObservableValue<CameraStatusModel | undefined> {
    return this.#status
  }

  /** Why the live view has ended. Stays undefined if the user has ended it. */
  get ended(): ObservableValue<LiveViewEndReason | undefined> {
    return this.#ended
  }

  get secondsLeft(): number {
    return this.secondsInPlan - this.timer.seconds.value
  }

  /** Connects and starts the camera. Only the first call has an effect. */
  start(): void {
    if (this.#hasStarted) return
    this.#hasStarted = true
    this.services.poller.start()
    this.#stateMachine.start(this.camera.onDemandState ?? 'off')
  }

  /** Ends the live view. The request to stop the camera is sent in the background. */
  stop(isAutoFinish = false): void {
    if (this.#isStopped) return
    this.#isStopped = true
    this.services.logger.log(`LiveViewBloc: stopStream(after5Minutes:${isAutoFinish})`)
    this.timer.stop()
    this.#stateMachine.dispose()
    for (const watchdog of [this.#reconnectTimeout, this.#connectingTimeout, this.#renderingTimeout])
      watchdog?.dispose()
    for (const timer of this.#timers) clearTimeout(timer)
    clearTimeout(this.#answerTimer)
    this.services.connection.close()
    this.#connectionState.next('close')
    this.services.metrics.finish(this.timer.seconds.value)
    void this.#sendStop(isAutoFinish)
  }

  /** Ends the live view because the user leaves it or switches to another app. */
  leave(by: LiveViewExitMethod): void {
    if (this.#isStopped) return
    this.analytics.left(by, this.#status.value)
    this.stop()
  }

  /** Why the live view has ended, depending on the minutes that are left. Undefined if the camera never streamed. */
  async reasonByMinutes(): Promise<LiveViewEndReason | undefined> {
    if (!this.services.logger.videoRendered && this.timer.seconds.value === 0) return undefined
    if (this.secondsLeft < 1) return 'outOfMinutes'
    // Only owners can buy minutes.
    if (this.camera.isForeign) return 'sessionOver'
    const due = await this.services.minutes.dueWarning(this.camera.id, 'after', this.secondsLeft)
    if (!due) return 'sessionOver'
    return due === 'tenMinutes' ? 'left10minutes' : 'left5minutes'
  }

  dispose(): void {
    this.stop()
    this.#disposables.dispose()
    this.timer.dispose()
  }

  async #sendStop(isAutoFinish: boolean): Promise<void> {
    const { liveViews, logger } = this.services
    // Only stop the camera if this live view may have started it. That's also possible if the response to the start
    // request hasn't arrived yet or was lost. If the server has refused the request, another user may be watching and
    // must not be interrupted.
    const mayRun = await this.#start?.then(
      () => true,
      error => AppFailure.from(error).kind !== 'refused',
    )
    if (!mayRun) return
    this.#setRequestState('stop', 'progress')
    try {
      await liveViews.stop(this.camera.id, this.timer.seconds.value, isAutoFinish)
      this.#setRequestState('stop', 'success')
    } catch (error) {
      this.#setRequestState('stop', 'failed')
      logger.error('LiveViewBloc: can not stop LiveView', error)
    }
  }

  #setRequestState(name: keyof RequestStats, state: 'progress' | 'success' | 'failed'): void {
    this.services.statistics.setRequestState({ [name]: state })
    if (state !== 'progress') this.services.metrics.recordRequest(name, state)
  }

  #end(reason: LiveViewEndReason, isAutoFinish = false): void {
    if (this.#ended.value || this.#isStopped) return
    this.services.logger.log(`LiveViewBloc: ended: ${reason}`)
    this.stop(isAutoFinish)
    this.#ended.next(reason)
  }

  async #endWithMinutes(isAutoFinish: boolean): Promise<void> {
    if (this.#isStopped) return
    this.stop(isAutoFinish)
    const reason = await this.reasonByMinutes()
    this.#ended.next(reason ?? 'cameraStopped')
  }

  // Connecting

  async #connect(): Promise<void> {
    const { connection, logger, picture } = this.services
    this.#connectingSince ??= performance.now()
    const credentials = await this.#getCredentials()
    if (this.#isStopped) return
    const { region, accessKey, secretKey, channel } = credentials
    if (!region || !accessKey || !secretKey || !channel) throw new Error('The credentials are incomplete')
    connection.answerReceived = false
    clearTimeout(this.#answerTimer)
    this.#answerTimer = setTimeout(() => {
      if (connection.answerReceived) return
      logger.log('LiveViewBloc: Sdp answer is still not received', 'network')
      this.analytics.failed('Session Timeout')
      this.#end('timeout')
    }, answerTimeoutMs)
    await connection.open(credentials, {
      onOfferSent: () => void this.#requestStart(),
      onState: state => this.#onConnection(state),
      onStream: stream => {
        if (stream.getVideoTracks().length > 0) picture.setStream(stream)
      },
    })
  }

  #getCredentials(): Promise<LiveViewCredentialsModel> {
    const load = () => this.services.cloud.send(getLiveViewCredentials(this.camera.id))
    const cached = this.#credentials ?? load()
    const current = cached.then(credentials => {
      const { expiresAt } = credentials
      return expiresAt !== undefined && Date.now() > Date.parse(expiresAt) ? load() : credentials
    })
    this.#credentials = current
    current.catch(() => {
      this.#credentials = undefined
    })
    return current
  }

  async #requestStart(): Promise<void> {
    const obstacle = await this.services.obstacle
    if (obstacle) return this.#end(obstacle)
    if (this.#start || this.#isStopped) return
    const { logger, poller } = this.services
    logger.log('LiveViewBloc: make a /start request')
    this.#setRequestState('start', 'progress')
    const start = this.#startCamera()
    this.#start = start
    try {
      await start
      if (this.#isStopped) return
      this.#isAccepted = true
      poller.restart()
      this.#setRequestState('start', 'success')
      logger.log('LiveViewBloc: /start request success')
    } catch (error) {
      this.#setRequestState('start', 'failed')
      logger.error('LiveViewBloc: can not start LiveView', error)
      this.#end(await this.#reasonOf(AppFailure.from(error)))
    }
  }

  async #startCamera(): Promise<void> {
    try {
      await this.services.liveViews.start(this.camera.id)
    } catch (error) {
      // If the connection breaks, browsers may automatically send the request again. The server then refuses the second
      // request because the camera is busy, although the first request has just started it. In this case, the start was
      // successful.
      const isStartedByUs =
        AppFailure.from(error).code === busyCode && (await this.#cameraState()) === 'streamRequested'
      if (!isStartedByUs) throw error
      this.services.liveViews.markStarted(this.camera.id)
    }
  }

  async #cameraState(): Promise<OnDemandState | undefined> {
    const states = await this.services.cloud.send(getCameraStates([this.camera.id])).catch(() => [])
    return states.find(each => each.physicalDeviceIdentifiers === this.camera.id)?.deviceState?.onDemandState
  }

  async #reasonOf({ kind, code, deviceRefusal }: AppFailure): Promise<LiveViewEndReason> {
    if (deviceRefusal) return 'accessLost'
    if (code === 'LiveViewSubscriptionLimit') return 'outOfMinutes'
    if (kind === 'timedOut') this.analytics.failed('HTTP Request Timeout')
    if (code !== busyCode) return 'failed'
    const state = await this.#cameraState()
    return state && isStreamState(state) ? 'alreadyStarted' : 'failed'
  }

  #reconnect(): void {
    if (this.#isStopped) return
    const { connection, logger, picture } = this.services
    this.#reconnects++
    logger.log(`LiveViewBloc: reconnect (attempts: ${this.#reconnects})`)
    this.timer.pause()
    this.#setConnection('reconnecting')
    connection.close()
    // Stop the timeouts of the closed connection. `close` causes no event that would stop them.
    for (const watchdog of [this.#reconnectTimeout, this.#connectingTimeout]) watchdog?.onState('closed')
    this.#renderingTimeout.stop()
    picture.setStream(undefined)
    if (this.#reconnects > maxReconnects) this.#end('failed')
    else this.#connect().catch(error => this.#reconnectLater(error))
  }

  #reconnectLater(error: unknown): void {
    if (this.#isStopped) return
    this.services.logger.error('LiveViewBloc: failed to reconnect', error)
    this.#timers.add(setTimeout(() => this.#reconnect(), reconnectPauseMs))
  }

  #onConnection(state: RTCPeerConnectionState): void {
    if (this.#isStopped) return
    this.#reconnectTimeout.onState(state)
    this.#connectingTimeout?.onState(state)
    if (state === 'connected') {
      this.#renderingTimeout.onConnected(this.services.picture.isRendering)
      this.#setConnection('active')
      this.timer.resume()
    }
    if (state === 'disconnected') {
      this.#renderingTimeout.stop()
      this.timer.pause()
      this.#setConnection('reconnecting')
    }
    if (state === 'failed') this.#reconnect()
  }

  #setConnection(state: LiveViewRtcConnectionState): void {
    if (state === this.#connectionState.value) return
    this.#connectionState.next(state)
    if (state === 'reconnecting') this.analytics.froze()
  }

  /** Logs statistics that explain why there is no picture, then reconnects. */
  async #onNoPicture(): Promise<void> {
    const { connection, logger, picture } = this.services
    // Until the user taps the video, the camera streams without being seen. That counts, since its minutes run.
    if (picture.state.value.isWaitingForTap) return this.#startCounting()
    try {
      logger.log(`RenderingAndConnectionController: ${formatVideoDiagnostics(await connection.getStats())}`)
    } catch (error) {
      logger.error('RenderingAndConnectionController: diagnostics failed', error)
    }
    if (!picture.isRendering) this.#reconnect()
  }

  // While the user watches the video

  #onPicture({ isRendering, isWaitingForTap }: LivePictureState): void {
    const { metrics, logger } = this.services
    metrics.recordRendering(isRendering)
    if (this.#isStopped) return
    if (!isRendering) {
      // The user has just tapped the video, so the picture should appear now.
      if (!isWaitingForTap && this.#connectionState.value === 'active') this.#renderingTimeout.onConnected(false)
      return
    }
    logger.videoRendered = true
    this.#renderingTimeout.stop()
    this.#reconnects = 0
    this.#setConnection('active')
    this.#startCounting()
  }

  /** Starts counting the watched seconds, unless they are counted already. */
  #startCounting(): void {
    const { logger, cloud } = this.services
    if (this.timer.isActive || this.#isStopped) return
    const connectingMs = performance.now() - (this.#connectingSince ?? performance.now())
    logger.log(`LiveViewBloc: started counting after ${Math.round(connectingMs)} ms`)
    this.timer.start(getLiveViewTimerIntervalMs(connectingMs, this.sessionSeconds))
    this.#setRequestState('started', 'progress')
    cloud.send(notifyLiveViewStarted(this.camera.id)).then(
      () => this.#setRequestState('started', 'success'),
      () => this.#setRequestState('started', 'failed'),
    )
    this.analytics.started()
  }

  async #onSecond(seconds: number): Promise<void> {
    if (seconds === 0) return
    if (seconds >= this.sessionSeconds || this.secondsLeft <= 0) return this.#endWithMinutes(true)
    if (this.sessionSeconds > blockSeconds) this.continuePrompt.onSecond(seconds)
    if (seconds % statusEverySeconds !== 0) return
    try {
      const { cameraStatuses } = await this.services.statuses.getStatuses([this.camera.id])
      if (!this.#isStopped) this.#status.next(cameraStatuses[0])
    } catch (error) {
      this.services.logger.log(`LiveViewBloc: failed to load the camera's status: ${error}`)
    }
  }

  // States reported by the camera

  #onPolled(state: LiveViewStateModel): void {
    if (this.#isStopped) return
    this.services.metrics.recordState(state)
    if (this.#connectingSince !== undefined && !this.#isAccepted) return
    if (state.onDemandState === 'streamFailed' && this.#isAccepted) {
      this.analytics.cameraError(state.onDemandError, this.services.picture.isRendering)
    }
    this.#stateMachine.onState(state)
  }

  #onCameraEvent(event: LiveViewLifecycleEvent, state: OnDemandState): void {
    this.services.logger.log(`LiveViewBloc: received ${event}`)
    // Ignore other events until the server has accepted the start: they are about an earlier live view.
    if (event !== 'init' && !this.#isAccepted) return
    switch (event) {
      case 'init':
        this.#connect().catch(error => {
          this.services.logger.error('LiveViewBloc: can not start LiveView', error)
          this.#end(AppFailure.from(error).deviceRefusal ? 'accessLost' : 'failed')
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
        // If the camera stops close to the maximum duration, that's the normal end of a live view.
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
        this.analytics.failed('Session Timeout')
        this.#end('timeout')
        return
      case 'wrongState':
        if (state === 'disconnect' && !this.services.picture.isRendering) this.analytics.failed('Offline')
        this.#end('failed')
        return
      case 'startingFailed':
        this.#end('failed')
        return
    }
  }
}
