import { uploadDebugLog } from '../../../cloud/api_calls/live_view'
import type { CloudProvider } from '../../../cloud/cloud_provider'
import { AppLogger } from '../../../diagnostics/app_logger'
import { maskLabelledValues } from '../../../diagnostics/log_masker'
import type { LiveViewDebugLogFiles } from '../../../domain/live_view/live_view_debug_log_files'
import { waitMilliseconds } from '../../../utils/wait_milliseconds'
import type { LiveViewMetrics } from './live_view_metrics'

type OutputDestination = 'other' | 'media' | 'network' | 'recording'

/** Which logs of live views are sent to the vendor: all, only those of live views without a picture, or none. */
export type LogUploadPolicy = 'all' | 'failedSessions' | 'none'

const destinations = ['other', 'media', 'network', 'recording'] as const
const writeEveryMs = 2000
/**
 * Delay between the end of a live view and the compression of its log. By then, the server has usually answered the
 * request to stop the camera, so the log contains the answer, too.
 */
const lastEntriesMs = 1000

/** The log of a live view: a file for each topic and one with metrics, packed into an archive at the end. */
export class LiveViewLogger {
  videoRendered = false
  readonly #createdAt = Date.now()
  readonly #name: string
  readonly #texts: Record<OutputDestination, string> = { other: '', media: '', network: '', recording: '' }
  readonly #changed = new Set<OutputDestination>()
  readonly #timer: ReturnType<typeof setInterval>
  #writing: Promise<void> = Promise.resolve()

  constructor(
    private readonly cameraId: string,
    private readonly cloud: Pick<CloudProvider, 'send'>,
    private readonly files: LiveViewDebugLogFiles,
    private readonly metrics: LiveViewMetrics,
    private readonly uploads: LogUploadPolicy,
  ) {
    const timestamp = new Date(this.#createdAt).toISOString()
    this.#name = `${cameraId}__${timestamp}`
    const created = timestamp.slice(0, 19).replace('T', ' ')
    for (const destination of destinations) {
      this.#append(`Log created at ${created} UTC,  timestamp: ${timestamp}`, destination)
    }
    this.#timer = setInterval(() => this.#write(), writeEveryMs)
    files.deleteOld().catch(error => AppLogger.d(`Failed to delete old live view logs: ${error}`))
  }

  log(message: string, destination: OutputDestination = 'other'): void {
    const line = `${this.#prefix} ${message}`
    AppLogger.d(`LiveView: ${line}`)
    this.#append(line, destination)
  }

  error(message: string, error: unknown, destination: OutputDestination = 'other'): void {
    const line = `${this.#prefix} ERROR: ${message}`
    // The page tells the user about the error, so it's only a warning in the app's log.
    AppLogger.w(`LiveView: ${line}: ${error}`)
    const stackTrace = error instanceof Error ? error.stack : undefined
    this.#append(`${line}\n${error}\nStackTrace: ${stackTrace}`, destination)
  }

  /** Ends the log, and packs its files in the background. */
  dispose(): void {
    clearInterval(this.#timer)
    this.#write()
    void this.#writing
      .then(() => this.#pack())
      .catch(error => AppLogger.w(`Failed to pack the live view logs: ${error}`))
  }

  get #prefix(): string {
    return `[${(Date.now() - this.#createdAt) / 1000} seconds]`
  }

  #append(line: string, destination: OutputDestination): void {
    this.#texts[destination] += `${maskLabelledValues(line)}\n`
    this.#changed.add(destination)
  }

  #contents(): Record<string, string> {
    const texts = destinations.map(destination => [this.#fileName(destination), this.#texts[destination]])
    return { ...Object.fromEntries(texts), [`${this.#name}__metrics.json`]: JSON.stringify(this.metrics.toJson()) }
  }

  #fileName(destination: OutputDestination): string {
    return `${this.#name}${destination === 'other' ? '' : `__${destination}`}.txt`
  }

  #write(): void {
    const contents = this.#contents()
    const names = [...this.#changed].map(destination => this.#fileName(destination))
    this.#changed.clear()
    this.#writing = this.#writing
      .then(async () => {
        for (const name of [...names, `${this.#name}__metrics.json`]) {
          await this.files.write(name, new Blob([contents[name] ?? '']))
        }
      })
      .catch(error => AppLogger.d(`LiveView: Failed to write to log file: ${error}`))
  }

  async #pack(): Promise<void> {
    await waitMilliseconds(lastEntriesMs)
    const { strToU8, zipSync } = await import('fflate')
    const contents = this.#contents()
    const entries = Object.entries(contents).map(([name, text]) => [name, strToU8(text)])
    const archive = new Blob([zipSync(Object.fromEntries(entries))], { type: 'application/zip' })
    const main = this.#fileName('other')
    await this.files.write(`${main}.zip`, archive)
    await this.files.delete(Object.keys(contents))
    const isUploaded = this.uploads === 'all' || (this.uploads === 'failedSessions' && !this.videoRendered)
    if (!isUploaded) return
    const name = `${main}__${this.videoRendered ? 'ok' : 'no_video'}.zip`
    await this.cloud.send(
      uploadDebugLog(new File([archive], name, { type: 'text/plain;charset=UTF-8' }), this.cameraId),
    )
    AppLogger.d(`LiveView: Successfully uploaded log file, file name: ${name}`)
  }
}
