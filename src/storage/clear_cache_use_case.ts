import { AppLogger } from '../diagnostics/app_logger'
import { inApp } from '../kernel/scope'
import { Preferences } from '../platform/preferences'

const dueKey = 'clear_due'

/**
 * Why what the phone keeps is nobody's at the next start: a user has left, the demo was open, or it belongs to a guest, who
 * didn't want to be remembered.
 */
export type DueReason = 'user' | 'demo' | 'guest'

/**
 * Wipes what the app keeps about a user. Every class that keeps something registers how it forgets it; they all run at
 * sign-out and when someone else signs in, and one that fails doesn't stop the others. An app that is closed in the
 * middle of it finishes at its next start.
 */
export class ClearCacheUseCase {
  static readonly provided = inApp(get => {
    const clearCache = new ClearCacheUseCase(get(Preferences))
    // The next user's bug report must not carry what this one did.
    clearCache.register('log', () => AppLogger.logsStorage.clear())
    return clearCache
  })

  readonly #steps = new Map<string, () => void | Promise<void>>()

  constructor(private readonly marks: Preferences) {}

  register(name: string, clear: () => void | Promise<void>): void {
    this.#steps.set(name, clear)
  }

  /** The next start must not show what the phone keeps. */
  get due(): DueReason | undefined {
    return this.marks.get(dueKey) as DueReason | undefined
  }

  /** From now on all that is stored has to go, if not now then at the next start. */
  markDue(why: DueReason = 'user'): void {
    this.marks.set(dueKey, why)
  }

  /** The guest wants to be remembered after all. */
  keepGuest(): void {
    if (this.due === 'guest') this.marks.set(dueKey, undefined)
  }

  /** Ends when nothing of the last user is left, or when what could be cleared is. */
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
