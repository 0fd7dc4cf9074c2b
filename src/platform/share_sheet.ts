import { inApp } from '../kernel/scope'
import { pause } from '../utils/pause'

/**
 * - `needsTap`: the phone opens its sheet only for a tap, and the last one was too long ago
 * - `unavailable`: it has none, or none for such files
 */
export type ShareOutcome = 'done' | 'needsTap' | 'unavailable'

/** The phone's own sheet, which hands files to other apps. */
export class ShareSheet {
  static readonly provided = inApp(() => new ShareSheet())

  share(files: File[]): Promise<ShareOutcome> {
    return this.#open({ files })
  }

  shareText(text: string): Promise<ShareOutcome> {
    return this.#open({ text })
  }

  /** Who closes the sheet without a choice is done, too. */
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

  /** `copied`: there is no sheet, but the link lies on the clipboard now. */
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

  /** Puts the files where the browser keeps what was downloaded. */
  async save(files: readonly File[]): Promise<void> {
    for (const file of files) {
      const link = document.createElement('a')
      link.href = URL.createObjectURL(file)
      link.download = file.name
      link.click()
      // A browser drops downloads that begin in the same moment, and needs the address a little longer.
      await pause(150)
      setTimeout(() => URL.revokeObjectURL(link.href), 60_000)
    }
  }
}
