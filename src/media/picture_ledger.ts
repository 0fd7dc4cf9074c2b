import { reportFault } from '../kernel/faults'
import { goodLine } from '../platform/good_line'
import { withPatience } from '../utils/with_patience'
import type { LedgerAnswer, LedgerMessage } from './picture_ledger.worker'

/** What opens the books is larger than the rest of the app's first minutes, and has days of time. */
const openAfterMs = 60_000
const writeAfterMs = 10_000
/** Another window may hold the books. It clears them itself when its user leaves. */
const clearWithinMs = 3000
const ledgerFolder = '.picture-ledger'

/** Safari's private windows have no folders, so no books either. */
const findFolders = async (): Promise<FileSystemDirectoryHandle | undefined> =>
  navigator.storage?.getDirectory().catch(() => undefined)

/** Knows when each kept picture was last wanted, and tells which ones have to go. No picture waits for it. */
export class PictureLedger {
  readonly #noted = new Map<string, number>()
  #timer: ReturnType<typeof setTimeout> | undefined
  #worker: Worker | undefined
  #onCleared = () => {}

  constructor(private readonly onEvicted: (keys: readonly string[]) => Promise<void>) {}

  note(key: string): void {
    this.#noted.set(key, Date.now())
    this.#timer ??= setTimeout(() => void this.#write(), this.#worker ? writeAfterMs : openAfterMs)
  }

  /** The books name every picture that the user has seen: an app that is closed right after this must not leave them. */
  async clear(): Promise<void> {
    this.#noted.clear()
    if (this.#worker) {
      const cleared = new Promise<void>(resolve => {
        this.#onCleared = resolve
      })
      this.#post({ kind: 'clear' })
      return withPatience(cleared, clearWithinMs)
    }
    const root = await findFolders()
    // Only there when the books were opened before.
    await root?.removeEntry(ledgerFolder, { recursive: true }).catch(() => {})
  }

  async #write(): Promise<void> {
    if (!this.#worker) await goodLine()
    const hasBooks = this.#worker || (await findFolders())
    this.#timer = undefined
    if (hasBooks && this.#noted.size > 0) this.#post({ kind: 'used', pictures: [...this.#noted] })
    this.#noted.clear()
  }

  #post(message: LedgerMessage): void {
    this.#worker ??= this.#start()
    this.#worker.postMessage(message)
  }

  #start(): Worker {
    const worker = new Worker(new URL('./picture_ledger.worker.ts', import.meta.url), { type: 'module' })
    worker.addEventListener('message', ({ data }: MessageEvent<LedgerAnswer>) => {
      if (data.isCleared || data.error) this.#onCleared()
      if (data.error) reportFault('picture ledger', data.error)
      if (data.evicted?.length) this.onEvicted(data.evicted).catch(error => reportFault('picture ledger', error))
    })
    worker.addEventListener('error', event => reportFault('picture ledger', event.message))
    return worker
  }
}
