import { BehaviorSubject } from 'rxjs'
import { AppLogger } from '../../../diagnostics/app_logger'
import { Disposables } from '../../../kernel/disposables'
import type { Value } from '../../../kernel/state'
import type { ActivationModel } from '../../../models/camera/activation_model'
import type { LifeCycle } from '../../../platform/life_cycle'
import {
  type CameraRefusal,
  closePhoneCamera,
  hasLight,
  openPhoneCamera,
  switchLight,
  whenCameraIsAllowed,
  willAskForCamera,
} from '../../../platform/phone_camera'
import { pause } from '../../../utils/pause'
import { type CheckImeiUseCase, type CodeProblem, codeProblemOf } from './check_imei_use_case'
import { imeiInCode } from './device_code'
import type { QrReader } from './qr_reader'

export interface ScanState {
  readonly camera: 'starting' | 'running' | CameraRefusal
  readonly hasLight: boolean
  readonly isLightOn: boolean
  readonly isChecking: boolean
  /** Of the last code. The camera goes on. */
  readonly problem: CodeProblem | undefined
}

/** A code that the cloud couldn’t be asked about is followed anew after this time: the line may be back. */
const againAfterMs = 3000
/** Between two looks. */
const breathMs = 60

/** Holds the phone's camera on a code until it is a device's. */
export class ScanBloc {
  readonly #state = new BehaviorSubject<ScanState>({
    camera: 'starting',
    hasLight: false,
    isLightOn: false,
    isChecking: false,
    problem: undefined,
  })
  #picture: MediaStream | undefined
  #isResting = false
  #refused: { readonly text: string; readonly at: number; readonly isForGood: boolean } | undefined

  constructor(
    private readonly reader: QrReader,
    private readonly codes: Pick<CheckImeiUseCase, 'check'>,
    private readonly lifeCycle: Pick<LifeCycle, 'state'>,
    private readonly onFound: (device: ActivationModel) => Promise<void>,
    /** Whether the user allows the camera. */
    private readonly onAnswered: (isAllowed: boolean) => void,
  ) {}

  get state(): Value<ScanState> {
    return this.#state
  }

  /** While somebody looks at the page. Ends with the function that it gives. */
  look(video: HTMLVideoElement): () => void {
    const opened = new Disposables()
    const start = () => void this.#start(video, opened)
    opened.add(
      this.lifeCycle.state.subscribe(state => {
        if (state === 'resumed') start()
        else this.#stop()
      }),
    )
    // Who answers the phone's question has the camera already on its way.
    opened.add(whenCameraIsAllowed(() => this.#state.value.camera !== 'starting' && start()))
    opened.add(() => this.#stop())
    return () => opened.dispose()
  }

  /** Nobody is taken away by a code while they read something else. Ends with the function that it gives. */
  rest(): () => void {
    this.#isResting = true
    return () => {
      this.#isResting = false
    }
  }

  async toggleLight(): Promise<void> {
    const isLightOn = !this.#state.value.isLightOn
    if (!this.#picture) return
    try {
      await switchLight(this.#picture, isLightOn)
      this.#change({ isLightOn })
    } catch (error) {
      AppLogger.d(`The phone's light didn't switch: ${error}`)
    }
  }

  dispose(): void {
    this.#stop()
    this.reader.dispose()
  }

  async #start(video: HTMLVideoElement, opened: Disposables): Promise<void> {
    if (this.#picture) return
    const isAsked = await willAskForCamera()
    let picture: MediaStream | undefined
    try {
      picture = await openPhoneCamera()
      if (isAsked) this.onAnswered(true)
      if (opened.isClosed || this.#picture || this.lifeCycle.state.value !== 'resumed') return closePhoneCamera(picture)
      this.#picture = picture
      video.srcObject = picture
      await video.play()
      this.#change({ camera: 'running', hasLight: hasLight(picture), isLightOn: false })
      while (this.#picture === picture) {
        const text = this.#isResting ? undefined : await this.reader.read(video)
        if (text !== undefined && this.#picture === picture && !this.#isResting) await this.#follow(text)
        await pause(breathMs)
      }
    } catch (error) {
      if (this.#picture === picture) this.#stop()
      // A picture that is taken away while it begins isn't a refusal.
      if (error !== 'denied' && error !== 'missing') return AppLogger.d(`Scanner init failed: ${error}`)
      if (isAsked && error === 'denied') this.onAnswered(false)
      this.#change({ camera: error })
    }
  }

  #stop(): void {
    if (this.#picture) closePhoneCamera(this.#picture)
    this.#picture = undefined
  }

  async #follow(text: string): Promise<void> {
    const refused = this.#refused
    const isStillHeld = refused?.text === text && (refused.isForGood || performance.now() - refused.at < againAfterMs)
    if (isStillHeld) return
    const imei = imeiInCode(text)
    if (!imei) return this.#refuse(text, 'notADevice')
    // Who holds on to a code on a bad line reads one sentence, not two in turns.
    const isAgain = refused?.text === text
    this.#change({ isChecking: true, ...(!isAgain && { problem: undefined }) })
    const picture = this.#picture
    let device: ActivationModel | undefined
    try {
      device = await this.codes.check(imei, false)
      // Who has left, or reads something else by now, isn't taken away from there.
      if (this.#picture !== picture || this.#isResting) return
      navigator.vibrate?.(30)
      await this.onFound(device)
    } catch (error) {
      const problem = codeProblemOf(error)
      // A device was found: what else was asked for says nothing against its code.
      this.#refuse(text, device && problem !== 'noAnswer' ? 'cloudFailed' : problem)
    } finally {
      this.#change({ isChecking: false })
    }
  }

  #refuse(text: string, problem: CodeProblem): void {
    const isForGood = problem !== 'noAnswer' && problem !== 'cloudFailed'
    this.#refused = { text, at: performance.now(), isForGood }
    this.#change({ problem })
  }

  #change(change: Partial<ScanState>): void {
    this.#state.next({ ...this.#state.value, ...change })
  }
}

/** Whether the reader has to say something, as long as no code has. */
export const readerProblem = (reader: 'loading' | 'ready' | 'failed', isLate: boolean): CodeProblem | undefined =>
  reader === 'failed' ? 'readerFailed' : reader === 'loading' && isLate ? 'readerLate' : undefined
