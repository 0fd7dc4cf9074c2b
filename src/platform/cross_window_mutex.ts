type Release = () => void

/** A lock that only one window of the app holds at a time. Closing the window releases it. */
export class CrossWindowMutex {
  #release: Release | undefined

  constructor(private readonly name: string) {}

  /**
   * Resolves to whether this window has the lock. `now` takes the lock away from another window and calls that
   * window's `onTakenAway`. `ifFree` only takes the lock if no other window has it. In browsers without the Web Locks
   * API, every window gets the lock.
   */
  take(how: 'now' | 'ifFree', onTakenAway: () => void): Promise<boolean> {
    const { locks } = navigator as { readonly locks?: LockManager }
    if (this.#release || !locks) return Promise.resolve(true)
    return new Promise(resolve => {
      let release: Release | undefined
      const hold = (lock: Lock | null) => {
        resolve(lock !== null)
        if (!lock) return undefined
        return new Promise<void>(end => {
          release = end
          this.#release = end
        })
      }
      locks.request(this.name, how === 'now' ? { steal: true } : { ifAvailable: true }, hold).catch(() => {
        // Some browsers refuse locks altogether.
        if (!release) return resolve(true)
        if (this.#release !== release) return
        this.#release = undefined
        onTakenAway()
      })
    })
  }

  giveBack(): void {
    this.#release?.()
    this.#release = undefined
  }
}
