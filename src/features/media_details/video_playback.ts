import { BehaviorSubject } from 'rxjs'
import { AppLogger } from '../../diagnostics/app_logger'
import { Disposables } from '../../kernel/disposables'
import type { Value } from '../../kernel/state'

/** `collapse` leaves one button while the information covers the screen. */
type ControlsState = 'show' | 'hide' | 'collapse'

interface VideoState {
  /** `opening` until the first picture is there. */
  readonly phase: 'opening' | 'ready' | 'failed'
  readonly isPlaying: boolean
  /** It has run out of what is loaded. */
  readonly isStalled: boolean
  /** Nothing has come for a while, and nobody has said why. */
  readonly isSilent: boolean
  /** In seconds. */
  readonly position: number
  readonly duration: number
  readonly controls: ControlsState
}

/** Gives the address to play for one try, good until the signal aborts. The last one may have been refused. */
export type FindAddress = (wasRefused: boolean, signal: AbortSignal) => Promise<string>

const mostTries = 3
const retryAfterMs = 1000
const hideAfterMs = 3000
const skipSeconds = 5
/** A request that hangs says nothing at all. */
const silenceMs = 15_000

const first: VideoState = {
  phase: 'opening',
  isPlaying: false,
  isStalled: false,
  isSilent: false,
  position: 0,
  duration: 0,
  controls: 'hide',
}

/** Plays one video: opens it, again where that fails, and knows when its controls are wanted. */
export class VideoPlayback {
  readonly #opened = new Disposables()
  readonly #state = new BehaviorSubject(first)
  readonly #startedAt = performance.now()
  #source = new AbortController()
  #tries = 0
  #wasRefused = false
  #hideTimer: ReturnType<typeof setTimeout> | undefined
  #retryTimer: ReturnType<typeof setTimeout> | undefined
  /** Runs while the user waits for pictures, anew with everything that comes. */
  #silenceTimer: ReturnType<typeof setTimeout> | undefined
  /** Where the video broke off. */
  #resumeAt = 0
  /** What the user last decided; a video that waits or is wound stands still all the same. */
  #wantsToPlay = true
  #stalls = 0

  constructor(
    private readonly video: HTMLVideoElement,
    private readonly findAddress: FindAddress,
  ) {
    const changed = () => this.#read()
    this.#on('loadedmetadata', () => {
      if (this.#resumeAt > 0) video.currentTime = this.#resumeAt
      this.#read()
    })
    this.#on('loadeddata', () => this.#show())
    this.#on('error', () => this.#refuse(video.error?.message ?? 'no reason given'))
    this.#on('timeupdate', () => {
      // It got further than the last time: whatever stood in the way is gone.
      if (video.currentTime > this.#resumeAt + 1) this.#tries = 0
      this.#read()
    })
    this.#on('waiting', () => {
      this.#stalls++
      this.#publish({ isStalled: true })
      this.#listen()
    })
    this.#on('ended', () => {
      this.#wantsToPlay = false
      this.#publish({ controls: 'show' })
    })
    for (const event of ['play', 'pause', 'ended', 'durationchange', 'seeked'] as const) this.#on(event, changed)
    this.#on('progress', () => this.#listen())
    for (const event of ['playing', 'canplay'] as const)
      this.#on(event, () => this.#publish({ isStalled: false, isSilent: false }))
    void this.#open()
  }

  get state(): Value<VideoState> {
    return this.#state
  }

  /** From the error view: three more tries. */
  tryAgain(): void {
    this.#tries = 0
    this.#publish({ phase: 'opening', isSilent: false })
    void this.#open()
  }

  /**
   * Call this when the connection is back: attempts that failed without it don't count. If the connection was dead, the
   * response that the video waits for is lost, so it is requested again at once.
   */
  onBackOnline(wasDead: boolean): void {
    const { phase, isStalled, position } = this.#state.value
    if (phase === 'failed' || (phase === 'ready' && !isStalled)) return
    this.#tries = 0
    if (!wasDead) return
    this.#resumeAt = Math.max(this.#resumeAt, position)
    void this.#open()
  }

  tap(): void {
    const { controls, phase } = this.#state.value
    if (controls === 'collapse' || phase !== 'ready') return
    this.#publish({ controls: controls === 'show' ? 'hide' : 'show' })
    this.#hideSoon()
  }

  /** For keys, which don't say where they would tap. */
  showControls(): void {
    const { controls, phase } = this.#state.value
    if (controls === 'collapse' || phase !== 'ready') return
    this.#publish({ controls: 'show' })
    this.#hideSoon()
  }

  collapse(isCollapsed: boolean): void {
    if (isCollapsed) this.#pause()
    this.#publish({ controls: isCollapsed ? 'collapse' : 'show' })
  }

  togglePlaying(): void {
    if (!this.video.paused) {
      this.#pause()
      return
    }
    if (this.video.ended) this.seek(0)
    this.#play()
    this.#hideSoon()
  }

  skip(direction: -1 | 1): void {
    this.seek(Math.floor(this.video.currentTime) + direction * skipSeconds)
    this.#hideSoon()
  }

  seek(seconds: number): void {
    const position = Math.min(Math.max(seconds, 0), this.#state.value.duration)
    this.video.currentTime = position
    // Should it break off now, it goes on from here.
    this.#resumeAt = Math.min(this.#resumeAt, position)
    this.#publish({ position })
  }

  /** The video waits while a finger looks for a place in it. */
  beginSeeking(): void {
    clearTimeout(this.#hideTimer)
    this.video.pause()
  }

  endSeeking(seconds: number): void {
    this.seek(seconds)
    if (this.#wantsToPlay) this.#play()
    this.#hideSoon()
  }

  dispose(): void {
    AppLogger.d(`[PERF][Video] dispose: ${this.#elapsed()}ms, bufferingCount: ${this.#stalls}`)
    this.#opened.dispose()
    this.#source.abort()
    clearTimeout(this.#hideTimer)
    clearTimeout(this.#retryTimer)
    clearTimeout(this.#silenceTimer)
    // Without this the browser goes on loading a video that nobody sees.
    this.video.pause()
    this.video.removeAttribute('src')
    this.video.load()
  }

  async #open(): Promise<void> {
    this.#tries++
    this.#source.abort()
    const source = new AbortController()
    this.#source = source
    try {
      const address = await this.findAddress(this.#wasRefused, source.signal)
      if (source.signal.aborted) return
      if (address === '') return this.#giveUp()
      clearTimeout(this.#retryTimer)
      this.video.src = address
      this.#listen()
    } catch (error) {
      if (!source.signal.aborted) this.#refuse(error)
    }
  }

  #refuse(reason: unknown): void {
    this.#wasRefused = true
    this.#publish({ isSilent: false })
    this.#fail(reason)
  }

  /** On a line that hangs, a question would hang as well: the same address is tried again. */
  #giveUpWaiting(): void {
    this.#wasRefused = false
    this.#publish({ isSilent: true })
    this.#fail('nothing has come for a while')
  }

  #fail(reason: unknown): void {
    AppLogger.e(`The video could not be opened, attempt ${this.#tries}`, reason)
    this.#resumeAt = Math.max(this.#resumeAt, this.#state.value.position)
    if (this.#tries >= mostTries) {
      this.#giveUp()
      return
    }
    this.#publish({ isStalled: true })
    clearTimeout(this.#silenceTimer)
    clearTimeout(this.#retryTimer)
    this.#retryTimer = setTimeout(() => void this.#open(), retryAfterMs)
  }

  #listen(): void {
    clearTimeout(this.#silenceTimer)
    const { phase, isStalled } = this.#state.value
    if (phase !== 'opening' && !isStalled) return
    this.#silenceTimer = setTimeout(() => this.#giveUpWaiting(), silenceMs)
  }

  #giveUp(): void {
    this.#publish({ phase: 'failed', isStalled: false })
  }

  #show(): void {
    if (this.#state.value.phase !== 'ready') AppLogger.d(`[PERF][Video] timeToFirstFrame: ${this.#elapsed()}ms`)
    this.#publish({ phase: 'ready', isStalled: false, isSilent: false })
    if (this.#wantsToPlay) this.#play()
  }

  #pause(): void {
    clearTimeout(this.#hideTimer)
    this.#wantsToPlay = false
    this.video.pause()
  }

  #play(): void {
    this.#wantsToPlay = true
    this.video.play().catch((error: unknown) => {
      // Some browsers want a tap first: then the button to play has to be in sight.
      if (error instanceof DOMException && error.name === 'NotAllowedError') this.#publish({ controls: 'show' })
    })
  }

  #hideSoon(): void {
    clearTimeout(this.#hideTimer)
    this.#hideTimer = setTimeout(() => {
      if (!this.video.paused) this.#publish({ controls: 'hide' })
    }, hideAfterMs)
  }

  #read(): void {
    const { currentTime, duration, paused, ended } = this.video
    // Between two sources the element says 0; the user is still where the first one broke off.
    const position = this.video.readyState === 0 ? this.#state.value.position : currentTime
    const length = Number.isFinite(duration) ? duration : this.#state.value.duration
    this.#publish({ position, duration: length, isPlaying: !paused && !ended })
  }

  #publish(change: Partial<VideoState>): void {
    this.#state.next({ ...this.#state.value, ...change })
    if (change.isStalled === false) clearTimeout(this.#silenceTimer)
  }

  #on(event: keyof HTMLMediaElementEventMap, listener: () => void): void {
    this.video.addEventListener(event, listener)
    this.#opened.add(() => this.video.removeEventListener(event, listener))
  }

  #elapsed(): number {
    return Math.round(performance.now() - this.#startedAt)
  }
}

/** "3:07" */
export function formatPlayTime(seconds: number): string {
  const whole = Math.floor(seconds)
  return `${Math.floor(whole / 60)}:${String(whole % 60).padStart(2, '0')}`
}
