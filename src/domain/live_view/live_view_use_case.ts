import { CloudProvider } from '../../cloud/cloud_provider'
import { startLiveView, stopLiveView } from '../../cloud/operations/live_view'
import { AppLogger } from '../../diagnostics/app_logger'
import { AppFailure } from '../../kernel/failure'
import { inHome } from '../../kernel/scope'

/** As long as a camera goes on by itself; after that nobody has to stop it any more. */
const worthStoppingMs = 900_000
const firstRetryMs = 2000
const longestRetryMs = 30_000

interface Running {
  stop(): void
}

/**
 * Starts and stops cameras. A stop must reach the cloud, whatever has become of the page and the phone's signal: the
 * camera would go on sending, on its owner's battery and minutes.
 */
export class LiveViewUseCase {
  static readonly provided = inHome(get => new LiveViewUseCase(get(CloudProvider)))

  readonly #retries = new Map<string, ReturnType<typeof setTimeout>>()
  #running: Running | undefined

  constructor(private readonly cloud: Pick<CloudProvider, 'send'>) {}

  /** Answers when the cloud has accepted it. */
  start(cameraId: string): Promise<void> {
    // A stop of the last view that is still on its way would end this one.
    this.#forget(cameraId)
    return this.cloud.send(startLiveView(cameraId))
  }

  async stop(cameraId: string, watchedSeconds: number, isAutoFinish: boolean): Promise<void> {
    const begin = Date.now()
    const attempt = async (waitMs: number): Promise<void> => {
      try {
        await this.cloud.send(stopLiveView(cameraId, watchedSeconds, isAutoFinish))
      } catch (error) {
        const { kind } = AppFailure.from(error)
        if (kind !== 'unreachable' || Date.now() - begin > worthStoppingMs) throw error
        AppLogger.d(`LiveView: the stop will be sent again in ${waitMs} ms`)
        const retry = () => {
          this.#retries.delete(cameraId)
          attempt(Math.min(waitMs * 2, longestRetryMs)).catch(late => AppLogger.w(`LiveView: no stop: ${late}`))
        }
        this.#retries.set(cameraId, setTimeout(retry, waitMs))
      }
    }
    await attempt(firstRetryMs)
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
    for (const id of this.#retries.keys()) this.#forget(id)
  }

  #forget(cameraId: string): void {
    clearTimeout(this.#retries.get(cameraId))
    this.#retries.delete(cameraId)
  }
}
