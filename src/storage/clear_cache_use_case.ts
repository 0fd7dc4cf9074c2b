import { AppLogger } from '../diagnostics/app_logger'
import { provideWhileAppIsOpen } from '../kernel/scope'
import { SynchronousStorage } from '../platform/synchronous_storage'

const dueKey = 'clear_due'

/**
 * Why stored data has to be deleted at the next start. `user`: a sign-out hasn't finished. `guest`: the user has
 * signed in without "remember me".
 */
type DueReason = 'user' | 'demo' | 'guest'

/**
 * Deletes a user's data from the phone. Every class that stores such data registers a step, and all steps run at
 * sign-out and when another user signs in. A failed step doesn't stop the others. If a step fails or the app is closed
 * before they are done, all steps run again at the next start.
 */
export class ClearCacheUseCase {
  static readonly provided = provideWhileAppIsOpen(get => {
    const clearCache = new ClearCacheUseCase(get(SynchronousStorage))
    // Delete the log, so that the next user's bug report doesn't contain it.
    clearCache.register('log', () => AppLogger.logsStorage.clear())
    return clearCache
  })

  readonly #steps = new Map<string, () => void | Promise<void>>()

  constructor(private readonly marks: SynchronousStorage) {}

  register(name: string, clear: () => void | Promise<void>): void {
    this.#steps.set(name, clear)
  }

  /** Set if stored data must be deleted at the next start, before anything is shown. */
  get due(): DueReason | undefined {
    return this.marks.get(dueKey) as DueReason | undefined
  }

  /**
   * Makes the app delete all stored data at its next start, unless `clearAll` has already deleted everything by then.
   */
  markDue(why: DueReason = 'user'): void {
    this.marks.set(dueKey, why)
  }

  /** Keeps the data of a guest who wants to be remembered after all. The next start would otherwise delete it. */
  keepGuest(): void {
    if (this.due === 'guest') this.marks.set(dueKey, undefined)
  }

  /** Deletes all stored data. Never rejects: if any part can't be deleted, the app tries again at its next start. */
  async clearAll(): Promise<void> {
    AppLogger.d('Cache: clear all')
    this.markDue()
    const steps = [...this.#steps].map(async ([name, clear]) => {
      try {
        await clear()
        return true
      } catch (error) {
        AppLogger.e(`Cache: can not clear ${name}`, error)
        return false
      }
    })
    if ((await Promise.all(steps)).every(isCleared => isCleared)) this.marks.set(dueKey, undefined)
  }
}
