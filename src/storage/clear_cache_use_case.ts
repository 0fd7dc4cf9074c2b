import { AppLogger } from '../diagnostics/app_logger'
import { inApp } from '../kernel/scope'
import { Preferences } from '../platform/preferences'

const dueKey = 'clear_due'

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

  /** What the phone keeps is nobody's: the next start must not show it. */
  get isDue(): boolean {
    return this.marks.get(dueKey) !== undefined
  }

  /** The app was closed in the demo: what lies here is the demo's, and no user has left. */
  get isDueToDemo(): boolean {
    return this.marks.get(dueKey) === 'demo'
  }

  /** From now on all that is stored has to go, if not now then at the next start. */
  markDue(why: 'user' | 'demo' = 'user'): void {
    this.marks.set(dueKey, why)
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
