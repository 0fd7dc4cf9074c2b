import * as z from 'zod/mini'
import { CloudProvider } from '../../cloud/cloud_provider'
import { getCameraStates } from '../../cloud/operations/devices'
import { startLiveView, stopLiveView } from '../../cloud/operations/live_view'
import { AppLogger } from '../../diagnostics/app_logger'
import { ageMs } from '../../kernel/clock'
import { AppFailure } from '../../kernel/failure'
import { inHome } from '../../kernel/scope'
import { Choices, userChoice } from '../../storage/choices'

/** As long as a camera goes on by itself; after that nobody has to stop it any more. */
const worthStoppingMs = 900_000
const firstRetryMs = 2000
const longestRetryMs = 30_000

/** Cameras that were started and, as far as the phone knows, not stopped yet. */
const startedCameras = userChoice(
  'live_views_started',
  z.record(
    z.string(),
    z.object({ startedAt: z.number(), watchedSeconds: z.number(), isAutoFinish: z.optional(z.boolean()) }),
  ),
  {},
)
type Started = z.infer<typeof startedCameras.kind>[string]

interface Running {
  stop(): void
}

/**
 * Starts and stops cameras. A stop must reach the cloud, whatever has become of the page, the phone's signal and the app
 * itself: the camera would go on sending, on its owner's battery and minutes.
 */
export class LiveViewUseCase {
  static readonly provided = inHome(get => {
    const liveViews = new LiveViewUseCase(get(CloudProvider), get(Choices))
    void liveViews.stopForgotten()
    return liveViews
  })

  readonly #retries = new Map<string, ReturnType<typeof setTimeout>>()
  #running: Running | undefined

  constructor(
    private readonly cloud: Pick<CloudProvider, 'send'>,
    private readonly choices: Pick<Choices, 'of' | 'set'>,
  ) {}

  /** Answers when the cloud has accepted it. Whatever fails but a clear no has to be followed by a stop. */
  async start(cameraId: string): Promise<void> {
    const unstopped = this.#started[cameraId]
    this.noteStarted(cameraId)
    try {
      await this.cloud.send(startLiveView(cameraId))
    } catch (error) {
      if (AppFailure.from(error).kind === 'refused') {
        this.#note(cameraId, unstopped)
        if (unstopped) this.#stopLater(cameraId, firstRetryMs)
      }
      throw error
    }
  }

  noteStarted(cameraId: string): void {
    // A stop of the last view that is still to come would end this one.
    this.#endRetry(cameraId)
    this.#note(cameraId, { startedAt: Date.now(), watchedSeconds: 0 })
  }

  /** Ends with the first try. Where that fails others follow by themselves. */
  async stop(cameraId: string, watchedSeconds: number, isAutoFinish: boolean): Promise<void> {
    const startedAt = this.#started[cameraId]?.startedAt ?? Date.now()
    this.#note(cameraId, { startedAt, watchedSeconds, isAutoFinish })
    await this.#sendStop(cameraId, firstRetryMs)
  }

  /** The app was closed in the middle, or before a stop had arrived: then the camera may still be sending. */
  async stopForgotten(): Promise<void> {
    const ids = Object.keys(this.#started)
    if (ids.length === 0) return
    const states = await this.cloud.send(getCameraStates(ids)).catch(() => undefined)
    for (const id of ids) {
      const state = states?.find(each => each.physicalDeviceIdentifiers === id)?.deviceState?.onDemandState
      if (states && state !== 'streamRequested' && state !== 'streamStarted') this.#note(id, undefined)
      else this.#sendStop(id, firstRetryMs).catch(error => AppLogger.w(`LiveView: no stop: ${error}`))
    }
  }

  /** The live view that is open, for whoever has to end it before leading the user elsewhere. */
  get running(): Running | undefined {
    return this.#running
  }

  /** Answers how to take it away again. */
  register(running: Running): () => void {
    this.#running = running
    return () => {
      if (this.#running === running) this.#running = undefined
    }
  }

  dispose(): void {
    for (const id of this.#retries.keys()) this.#endRetry(id)
  }

  get #started(): Readonly<Record<string, Started>> {
    return this.choices.of(startedCameras).value
  }

  #note(cameraId: string, started: Started | undefined): void {
    const { [cameraId]: _, ...others } = this.#started
    this.choices.set(startedCameras, started ? { ...others, [cameraId]: started } : others)
  }

  async #sendStop(cameraId: string, waitMs: number): Promise<void> {
    const started = this.#started[cameraId]
    if (!started) return
    if (ageMs(started.startedAt) > worthStoppingMs + started.watchedSeconds * 1000) {
      this.#note(cameraId, undefined)
      return
    }
    try {
      await this.cloud.send(stopLiveView(cameraId, started.watchedSeconds, started.isAutoFinish ?? false))
      if (this.#started[cameraId]?.startedAt === started.startedAt) this.#note(cameraId, undefined)
    } catch (error) {
      // The camera has been started anew since, and goes on.
      if (this.#started[cameraId]?.startedAt !== started.startedAt) return
      const { kind } = AppFailure.from(error)
      if (kind === 'refused') this.#note(cameraId, undefined)
      if (kind === 'refused' || kind === 'cancelled') throw error
      this.#stopLater(cameraId, waitMs)
    }
  }

  #stopLater(cameraId: string, waitMs: number): void {
    AppLogger.d(`LiveView: the stop will be sent again in ${waitMs} ms`)
    const retry = () => {
      this.#retries.delete(cameraId)
      this.#sendStop(cameraId, Math.min(waitMs * 2, longestRetryMs)).catch(late =>
        AppLogger.w(`LiveView: no stop: ${late}`),
      )
    }
    this.#retries.set(cameraId, setTimeout(retry, waitMs))
  }

  #endRetry(cameraId: string): void {
    clearTimeout(this.#retries.get(cameraId))
    this.#retries.delete(cameraId)
  }
}
