import { provideWhileAppIsOpen } from '../kernel/scope'
import { waitMilliseconds } from '../utils/wait_milliseconds'

/**
 * - `needsTap`: the phone only opens the sheet right after a tap, and the last one was too long ago
 * - `unavailable`: the phone has no share sheet, or none for these files
 */
type ShareOutcome = 'done' | 'needsTap' | 'unavailable'

/** The phone's share sheet, which passes files to other apps. */
export class ShareSheet {
  static readonly provided = provideWhileAppIsOpen(() => new ShareSheet())

  share(files: File[]): Promise<ShareOutcome> {
    return this.#open({ files })
  }

  shareText(text: string): Promise<ShareOutcome> {
    return this.#open({ text })
  }

  /**
   * Opens the share sheet. Returns `done` even if the user closes the sheet without sharing, since that's no error.
   */
  async #open(data: ShareData): Promise<ShareOutcome> {
    if (!navigator.canShare?.(data)) return 'unavailable'
    try {
      await navigator.share(data)
      return 'done'
    } catch (error) {
      const { name } = error as DOMException
      if (name === 'AbortError') return 'done'
      return name === 'NotAllowedError' ? 'needsTap' : 'unavailable'
    }
  }

  /** `copied`: there is no share sheet, so the link was copied to the clipboard. */
  async shareLink(url: string): Promise<'done' | 'copied' | 'unavailable'> {
    try {
      if (!navigator.share) {
        await navigator.clipboard.writeText(url)
        return 'copied'
      }
      await navigator.share({ url })
      return 'done'
    } catch (error) {
      return (error as DOMException).name === 'AbortError' ? 'done' : 'unavailable'
    }
  }

  /** Saves the files to the browser's downloads. */
  async save(files: readonly File[]): Promise<void> {
    for (const file of files) {
      const link = document.createElement('a')
      link.href = URL.createObjectURL(file)
      link.download = file.name
      link.click()
      // Wait before the next download, since browsers ignore downloads that start at the same time. Revoke the object
      // URL only later, since the browser may still be reading the file.
      await waitMilliseconds(150)
      setTimeout(() => URL.revokeObjectURL(link.href), 60_000)
    }
  }
}
