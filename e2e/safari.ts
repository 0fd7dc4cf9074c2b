import type { Page } from '@playwright/test'

// Simulates habits of Safari on iPhones that the app has to expect. The tests run in Chromium, which has none of them.

interface SafariOptions {
  /** In Low Power Mode, no video plays without a tap, not even a muted one. */
  readonly isInLowPowerMode?: boolean
}

/**
 * - `closed`: the user closes the share sheet without a choice
 * - `needsTap`: it doesn't open, because the last tap was too long ago
 * - `neverReported`: it saves the files, but never reports that, as on iOS 15
 */
type SharingResult = 'closed' | 'needsTap' | 'neverReported'

interface SimulatedShareSheet {
  readonly savedFiles: string[]
  nextResult: SharingResult | undefined
}

declare global {
  /** The page's running workers, if it simulates Safari. */
  var runningWorkers: Set<Worker> | undefined
  /** The simulated share sheet of `simulateHomeScreenApp`. */
  var shareSheet: SimulatedShareSheet | undefined
}

/** Makes the page treat videos like Safari on an iPhone, and allows `endWorkers`. Call this before the app opens. */
export const simulateSafari = (page: Page, { isInLowPowerMode = false }: SafariOptions = {}) =>
  page.addInitScript(
    ({ isInLowPowerMode }) => {
      let isTapping = false
      for (const type of ['click', 'touchend', 'keydown']) {
        const tap = () => {
          isTapping = true
          setTimeout(() => {
            isTapping = false
          })
        }
        addEventListener(type, tap, true)
      }

      /** Events of videos that haven't been played yet, by video. */
      const withheldEvents = new Map<EventTarget, string[]>()
      const playedVideos = new WeakSet<EventTarget>()
      const tappedVideos = new WeakSet<HTMLMediaElement>()

      // A video only loads its metadata until `play` is called. So `loadeddata` and the events after it come later.
      for (const type of ['loadeddata', 'canplay', 'canplaythrough']) {
        const withhold = (event: Event) => {
          const video = event.target as HTMLMediaElement
          if (video.srcObject || playedVideos.has(video) || !event.isTrusted) return
          event.stopImmediatePropagation()
          withheldEvents.set(video, [...(withheldEvents.get(video) ?? []), type])
        }
        addEventListener(type, withhold, true)
      }

      // A video with sound only plays after a tap.
      const hasSound = ({ srcObject }: HTMLMediaElement) =>
        !(srcObject instanceof MediaStream) || srcObject.getAudioTracks().length > 0
      const mayPlay = (video: HTMLMediaElement) =>
        isTapping || tappedVideos.has(video) || (!isInLowPowerMode && (video.muted || !hasSound(video)))
      const { play, pause } = HTMLMediaElement.prototype
      HTMLMediaElement.prototype.play = async function () {
        if (isTapping) tappedVideos.add(this)
        if (!mayPlay(this)) throw new DOMException('The request is not allowed by the user agent', 'NotAllowedError')
        playedVideos.add(this)
        for (const type of withheldEvents.get(this) ?? []) setTimeout(() => this.dispatchEvent(new Event(type)))
        withheldEvents.delete(this)
        await play.call(this)
        // A silent video is paused while it's hidden.
        const isSilent = this.muted || !hasSound(this)
        if (isSilent && !tappedVideos.has(this) && getComputedStyle(this).visibility !== 'visible') pause.call(this)
      }
      // A playing video that gets sound without a tap is paused, although `play` was successful.
      const { addTrack } = MediaStream.prototype
      MediaStream.prototype.addTrack = function (track) {
        addTrack.call(this, track)
        for (const video of document.querySelectorAll('video'))
          if (video.srcObject === this && !video.paused && !mayPlay(video)) pause.call(video)
      }

      const workers = new Set<Worker>()
      globalThis.runningWorkers = workers
      globalThis.Worker = class extends Worker {
        constructor(...options: ConstructorParameters<typeof Worker>) {
          super(...options)
          workers.add(this)
        }
      }
    },
    { isInLowPowerMode },
  )

/** Ends the page's workers like an iPhone does while the app is in the background: without any event. */
export const endWorkers = (page: Page) =>
  page.evaluate(() => {
    for (const worker of globalThis.runningWorkers ?? []) worker.terminate()
    globalThis.runningWorkers?.clear()
  })

/** Widths in pixels that the notch, the status bar and the home indicator take at the edges of the screen. */
interface SafeAreaInsets {
  readonly top?: number
  readonly left?: number
  readonly right?: number
  readonly bottom?: number
}

/** Simulates a screen with a notch. */
export async function setSafeArea(page: Page, insets: SafeAreaInsets): Promise<void> {
  const client = await page.context().newCDPSession(page)
  await client.send('Emulation.setSafeAreaInsetsOverride', { insets })
}

/** Simulates a web app on an iPhone's home screen, which can't download files, but has a share sheet. */
export const simulateHomeScreenApp = (page: Page) =>
  page.addInitScript(() => {
    // This script also runs in frames, each of which has a `navigator` of its own.
    const parent = window.parent as Window & typeof globalThis
    const sheet: SimulatedShareSheet = parent.shareSheet ?? { savedFiles: [], nextResult: undefined }
    globalThis.shareSheet = sheet
    let isOpen = false
    const share = async ({ files = [] }: ShareData) => {
      const result = sheet.nextResult
      sheet.nextResult = undefined
      if (isOpen) throw new DOMException('', 'InvalidStateError')
      if (result === 'closed') throw new DOMException('', 'AbortError')
      if (result === 'needsTap') throw new DOMException('', 'NotAllowedError')
      sheet.savedFiles.push(...files.map(({ name }) => name))
      isOpen = result === 'neverReported'
      if (isOpen) await new Promise(() => {})
    }
    Object.defineProperties(navigator, {
      standalone: { value: true },
      canShare: { value: () => true },
      share: { value: share },
    })
  })

/** Sets what happens when the app opens the share sheet next. By default, it saves the files. */
export const setNextSharing = (page: Page, next: SharingResult) =>
  page.evaluate(result => {
    if (globalThis.shareSheet) globalThis.shareSheet.nextResult = result
  }, next)

export const savedFiles = (page: Page) => page.evaluate(() => globalThis.shareSheet?.savedFiles)
