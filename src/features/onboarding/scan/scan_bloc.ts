import { BehaviorSubject } from 'rxjs'
import { AppLogger } from '../../../diagnostics/app_logger'
import { DisposableResources } from '../../../kernel/disposables'
import type { ObservableValue } from '../../../kernel/state'
import type { ActivationModel } from '../../../models/camera/device_activation_model'
import type { AppLifeCycle } from '../../../platform/life_cycle'
import {
  hasPhoneFlashlight,
  isPhoneCameraPermissionUndecided,
  type PhoneCameraFailure,
  startPhoneCameraStream,
  stopPhoneCameraStream,
  switchPhoneFlashlight,
  watchPhoneCameraPermissionGrant,
} from '../../../platform/phone_camera'
import { waitMilliseconds } from '../../../utils/wait_milliseconds'
import { type CheckImeiUseCase, classifyImeiCheckError, type ImeiCheckProblem } from './check_imei_use_case'
import { extractImeiFromQrCode } from './device_code'
import type { QrReader } from './qr_reader'

interface ScanState {
  readonly camera: 'starting' | 'running' | PhoneCameraFailure
  readonly hasLight: boolean
  readonly isLightOn: boolean
  readonly isChecking: boolean
  /** Why the code in front of the camera was rejected. The scanner keeps looking for other codes. */
  readonly problem: ImeiCheckProblem | undefined
}

/** If the server couldn't be reached, the same code is checked again after this time. */
const retryAfterMs = 3000
const framePauseMs = 60
/** Not every frame is clear enough to read all codes in it. So a code counts as visible for this many frames. */
const visibleFrameCount = 10

interface RejectedCode {
  readonly problem: ImeiCheckProblem
  readonly at: number
  /** The number of the last frame in which the code was read. */
  frameNumber: number
}

/** Scans with the phone's camera until it finds the code of a device. */
export class DeviceCodeScanBloc {
  readonly #state = new BehaviorSubject<ScanState>({
    camera: 'starting',
    hasLight: false,
    isLightOn: false,
    isChecking: false,
    problem: undefined,
  })
  #stream: MediaStream | undefined
  #isPaused = false
  /** Codes of devices that can't be added. */
  readonly #rejectedCodes = new Map<string, RejectedCode>()
  /** The number of frames so far in which codes were read. */
  #frameNumber = 0

  constructor(
    private readonly reader: QrReader,
    private readonly codes: Pick<CheckImeiUseCase, 'check'>,
    private readonly lifeCycle: Pick<AppLifeCycle, 'state'>,
    private readonly onFound: (device: ActivationModel) => Promise<void>,
    private readonly onPermissionResult: (isAllowed: boolean) => void,
  ) {}

  get state(): ObservableValue<ScanState> {
    return this.#state
  }

  /** Starts scanning. Returns a function that stops it. */
  startScanning(video: HTMLVideoElement): () => void {
    const disposables = new DisposableResources()
    const start = () => void this.#start(video, disposables)
    disposables.add(
      this.lifeCycle.state.subscribe(state => {
        if (state === 'resumed') start()
        else this.#stop()
      }),
    )
    // Also start when the user allows access to the camera in the phone's settings. If the user allows it in the
    // permission prompt instead, the camera is already starting.
    disposables.add(watchPhoneCameraPermissionGrant(() => this.#state.value.camera !== 'starting' && start()))
    disposables.add(() => this.#stop())
    return () => disposables.dispose()
  }

  /**
   * Pauses the search for codes while the user is reading something, because finding a code opens another page. Returns
   * a function that resumes the search.
   */
  pauseScanning(): () => void {
    this.#isPaused = true
    return () => {
      this.#isPaused = false
    }
  }

  async toggleLight(): Promise<void> {
    const isLightOn = !this.#state.value.isLightOn
    if (!this.#stream) return
    try {
      await switchPhoneFlashlight(this.#stream, isLightOn)
      this.#update({ isLightOn })
    } catch (error) {
      AppLogger.d(`Failed to switch the phone's light: ${error}`)
    }
  }

  dispose(): void {
    this.#stop()
    this.reader.dispose()
  }

  async #start(video: HTMLVideoElement, opened: DisposableResources): Promise<void> {
    if (this.#stream) return
    const isAsked = await isPhoneCameraPermissionUndecided()
    let stream: MediaStream | undefined
    try {
      stream = await startPhoneCameraStream()
      if (isAsked) this.onPermissionResult(true)
      if (opened.isClosed || this.#stream || this.lifeCycle.state.value !== 'resumed')
        return stopPhoneCameraStream(stream)
      this.#stream = stream
      video.srcObject = stream
      await video.play()
      this.#update({ camera: 'running', hasLight: hasPhoneFlashlight(stream), isLightOn: false })
      while (this.#stream === stream) {
        const texts = this.#isPaused ? [] : await this.reader.read(video)
        if (texts.length > 0 && this.#stream === stream && !this.#isPaused) await this.#checkCodes(texts)
        await waitMilliseconds(framePauseMs)
      }
    } catch (error) {
      if (this.#stream === stream) this.#stop()
      // Other errors, such as a video that is interrupted while it starts, don't mean that the camera is unavailable.
      if (error !== 'denied' && error !== 'missing') return AppLogger.d(`Scanner init failed: ${error}`)
      if (isAsked && error === 'denied') this.onPermissionResult(false)
      this.#update({ camera: error })
    }
  }

  #stop(): void {
    if (this.#stream) stopPhoneCameraStream(this.#stream)
    this.#stream = undefined
  }

  /**
   * Checks the code of a device, even if there are others beside it: boxes and manuals also have codes with links, or
   * with the number of the SIM card.
   */
  async #checkCodes(texts: readonly string[]): Promise<void> {
    this.#frameNumber++
    for (const text of texts) {
      const imei = extractImeiFromQrCode(text)
      const rejected = this.#rejectedCodes.get(text)
      if (rejected) rejected.frameNumber = this.#frameNumber
      if (imei && !(rejected && this.#isStillRejected(rejected))) return this.#checkCode(text, imei)
    }
    // Keep explaining why the device was rejected, instead of a link beside its code.
    const visible = [...this.#rejectedCodes.values()].find(
      ({ frameNumber }) => this.#frameNumber - frameNumber < visibleFrameCount,
    )
    const problem = visible?.problem ?? 'notADevice'
    if (problem !== this.#state.value.problem) this.#update({ problem })
  }

  async #checkCode(text: string, imei: string): Promise<void> {
    // When the same code is checked again, keep showing the error message until there is a result. Otherwise the
    // message would flicker with a bad connection.
    this.#update({ isChecking: true, problem: this.#rejectedCodes.get(text)?.problem })
    const stream = this.#stream
    let device: ActivationModel | undefined
    try {
      device = await this.codes.check(imei, false)
      // Don't open another page if the user has left this page or scanning is paused.
      if (this.#stream !== stream || this.#isPaused) return
      navigator.vibrate?.(30)
      await this.onFound(device)
    } catch (error) {
      const problem = classifyImeiCheckError(error)
      // If the server has found the device, the code is valid and opening the next page has failed. So don't tell the
      // user that the code is invalid.
      this.#rejectCode(text, device && problem !== 'noAnswer' ? 'cloudFailed' : problem)
    } finally {
      this.#update({ isChecking: false })
    }
  }

  #rejectCode(text: string, problem: ImeiCheckProblem): void {
    this.#rejectedCodes.set(text, { problem, at: performance.now(), frameNumber: this.#frameNumber })
    this.#update({ problem })
  }

  #isStillRejected({ problem, at }: RejectedCode): boolean {
    const isTemporary = problem === 'noAnswer' || problem === 'cloudFailed'
    return !isTemporary || performance.now() - at < retryAfterMs
  }

  #update(change: Partial<ScanState>): void {
    this.#state.next({ ...this.#state.value, ...change })
  }
}

/** Returns the problem to show if the QR reader hasn't loaded. */
export const getQrReaderLoadProblem = (
  reader: 'loading' | 'ready' | 'failed',
  isLate: boolean,
): ImeiCheckProblem | undefined =>
  reader === 'failed' ? 'readerFailed' : reader === 'loading' && isLate ? 'readerLate' : undefined
