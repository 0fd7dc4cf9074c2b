import * as z from 'zod/mini'
import { getCameraStates } from '../../cloud/api_calls/devices'
import { startLiveView, stopLiveView } from '../../cloud/api_calls/live_view'
import { CloudProvider } from '../../cloud/cloud_provider'
import { AppLogger } from '../../diagnostics/app_logger'
import { getMillisecondsSince } from '../../kernel/clock'
import { AppFailure } from '../../kernel/failure'
import { provideWhileSignedIn } from '../../kernel/scope'
import { parseObjectWithSchema } from '../../models/json_schemas'
import { OpenWindowTracker } from '../../platform/open_window_tracker'
import { KeyValueStore } from '../../storage/key_value_store'

/** Without a viewer, a camera ends its live view after this time. Until then, a failed request to stop is retried. */
const selfStopMs = 900_000
const firstRetryMs = 2000
const longestRetryMs = 30_000

const box = 'StartedLiveViewsDb'

/** A live view that was started and, as far as the app knows, not stopped yet. */
const Started = z.object({
  cameraId: z.string(),
  startedAt: z.number(),
  watchedSeconds: z.number(),
  isAutoFinish: z.optional(z.boolean()),
  /** The window of the app that shows the live view. */
  windowId: z.string(),
})
type Started = z.infer<typeof Started>

interface Running {
  stop(): void
}

/**
 * Starts and stops live views. Makes sure that the server gets each request to stop, even if the app was closed or
 * offline. Otherwise the camera keeps streaming, which drains its battery and uses up live view minutes.
 */
export class LiveViewUseCase {
  static readonly provided = provideWhileSignedIn(get => {
    const liveViews = new LiveViewUseCase(get(CloudProvider), get(KeyValueStore), get(OpenWindowTracker))
    void liveViews.stopLeftovers()
    return liveViews
  })

  /**
   * By camera ID. Also stored in the database. Preferences would reach the disk up to a minute late, and the phone may
   * end the app before.
   */
  readonly #started = new Map<string, Started>()
  readonly #retries = new Map<string, ReturnType<typeof setTimeout>>()
  #running: Running | undefined

  constructor(
    private readonly cloud: Pick<CloudProvider, 'send'>,
    private readonly keyValueStore: Pick<KeyValueStore, 'getAll' | 'put' | 'delete'>,
    private readonly windows: Pick<OpenWindowTracker, 'windowId' | 'waitUntilClosed'>,
  ) {}

  /**
   * Starts a live view. Resolves when the server has accepted the request. After any error except a refusal, the camera
   * may be running, so the caller has to call `stop`.
   */
  async start(cameraId: string): Promise<void> {
    const previous = this.#started.get(cameraId)
    this.markStarted(cameraId)
    try {
      await this.cloud.send(startLiveView(cameraId))
    } catch (error) {
      if (AppFailure.from(error).kind === 'refused') {
        if (previous) {
          this.#remember(previous)
          this.#stopLater(cameraId, firstRetryMs)
        } else this.#forget(cameraId)
      }
      throw error
    }
  }

  markStarted(cameraId: string): void {
    // The app may still be trying to stop the camera's previous live view. Cancel these attempts, because they would
    // end the new live view.
    this.#cancelRetry(cameraId)
    this.#remember({ cameraId, startedAt: Date.now(), watchedSeconds: 0 })
  }

  /**
   * Ends a live view. Resolves after the first attempt to reach the server. If this attempt fails because of the
   * connection, the request is repeated in the background.
   */
  async stop(cameraId: string, watchedSeconds: number, isAutoFinish: boolean): Promise<void> {
    const startedAt = this.#started.get(cameraId)?.startedAt ?? Date.now()
    this.#remember({ cameraId, startedAt, watchedSeconds, isAutoFinish })
    await this.#sendStop(cameraId, firstRetryMs)
  }

  /**
   * Stops live views that may still be running, because the app was closed before the server got the stop request. Those
   * of another open window continue until that window is closed.
   */
  async stopLeftovers(): Promise<void> {
    const windowIds = new Set((await this.#readStored()).map(({ windowId }) => windowId))
    const stopping = [...windowIds].map(async windowId => {
      await this.windows.waitUntilClosed(windowId)
      await this.#stopLeftoversOf(windowId)
    })
    await Promise.all(stopping)
  }

  async #readStored(): Promise<readonly Started[]> {
    const stored = await this.keyValueStore.getAll(box).catch(() => [])
    return stored.flatMap(record => parseObjectWithSchema(Started, record, box)?.data ?? [])
  }

  async #stopLeftoversOf(windowId: string): Promise<void> {
    const leftovers = (await this.#readStored()).filter(
      // A live view may have been started while the others were read.
      started => started.windowId === windowId && !this.#started.has(started.cameraId),
    )
    for (const leftover of leftovers) this.#started.set(leftover.cameraId, leftover)
    const ids = leftovers.map(({ cameraId }) => cameraId)
    if (ids.length === 0) return
    const states = await this.cloud.send(getCameraStates(ids)).catch(() => undefined)
    for (const leftover of leftovers) {
      const id = leftover.cameraId
      // The user may have started a new live view during the request.
      if (this.#started.get(id) !== leftover) continue
      const state = states?.find(each => each.physicalDeviceIdentifiers === id)?.deviceState?.onDemandState
      if (states && state !== 'streamRequested' && state !== 'streamStarted') this.#forget(id)
      else this.#sendStop(id, firstRetryMs).catch(error => AppLogger.w(`LiveView: failed to stop: ${error}`))
    }
  }

  /** Whether this phone has started the camera and, as far as the app knows, not stopped it yet. */
  mayRun(cameraId: string): boolean {
    return this.#started.has(cameraId)
  }

  /** The live view that is open now. Used by code that has to end it before opening another page. */
  get running(): Running | undefined {
    return this.#running
  }

  /** Sets the running live view. Call the returned function when the live view has ended. */
  register(running: Running): () => void {
    this.#running = running
    return () => {
      if (this.#running === running) this.#running = undefined
    }
  }

  dispose(): void {
    for (const id of this.#retries.keys()) this.#cancelRetry(id)
  }

  #remember(liveView: Omit<Started, 'windowId'>): void {
    const started = { ...liveView, windowId: this.windows.windowId }
    this.#started.set(started.cameraId, started)
    void this.keyValueStore.put(box, started.cameraId, started)
  }

  #forget(cameraId: string): void {
    this.#started.delete(cameraId)
    void this.keyValueStore.delete(box, cameraId)
  }

  async #sendStop(cameraId: string, retryDelayMs: number): Promise<void> {
    const started = this.#started.get(cameraId)
    if (!started) return
    if (getMillisecondsSince(started.startedAt) > selfStopMs + started.watchedSeconds * 1000) {
      this.#forget(cameraId)
      return
    }
    try {
      await this.cloud.send(stopLiveView(cameraId, started.watchedSeconds, started.isAutoFinish ?? false))
      if (this.#started.get(cameraId)?.startedAt === started.startedAt) this.#forget(cameraId)
    } catch (error) {
      // Don't retry if the live view was started again in the meantime: this would stop the new live view.
      if (this.#started.get(cameraId)?.startedAt !== started.startedAt) return
      const { kind } = AppFailure.from(error)
      if (kind === 'refused') this.#forget(cameraId)
      if (kind === 'refused' || kind === 'cancelled') throw error
      this.#stopLater(cameraId, retryDelayMs)
    }
  }

  #stopLater(cameraId: string, delayMs: number): void {
    AppLogger.d(`LiveView: the request to stop will be repeated in ${delayMs} ms`)
    const retry = () => {
      this.#retries.delete(cameraId)
      this.#sendStop(cameraId, Math.min(delayMs * 2, longestRetryMs)).catch(error =>
        AppLogger.w(`LiveView: failed to stop: ${error}`),
      )
    }
    this.#retries.set(cameraId, setTimeout(retry, delayMs))
  }

  #cancelRetry(cameraId: string): void {
    clearTimeout(this.#retries.get(cameraId))
    this.#retries.delete(cameraId)
  }
}
