import { AppLogger } from '../diagnostics/app_logger'

/**
 * Wipes what the app keeps about the signed-in user. Every store with a user's data registers its own step; they all
 * run at sign-out and when someone else signs in, and one that fails doesn't stop the others.
 */
export class ClearCacheUseCase {
  readonly #steps = new Map<string, () => void | Promise<void>>()

  register(name: string, clear: () => void | Promise<void>): void {
    this.#steps.set(name, clear)
  }

  async clearAll(): Promise<void> {
    AppLogger.d('Cache: clear all')
    const steps = [...this.#steps].map(async ([name, clear]) => {
      try {
        await clear()
      } catch (error) {
        AppLogger.e(`Cache: can not clear ${name}`, error)
      }
    })
    await Promise.all(steps)
  }
}
