type Letting = () => void

/** Something that only one of the app's windows does at a time. A window that is closed gives it up by itself. */
export class WindowTurn {
  #giveBack: Letting | undefined

  constructor(private readonly name: string) {}

  /**
   * Gives whether it is this window's turn: `now` takes it from whichever window has it, which is told; `ifFree` leaves
   * it there. Browsers without locks let everybody.
   */
  take(how: 'now' | 'ifFree', onTakenAway: () => void): Promise<boolean> {
    const { locks } = navigator as { readonly locks?: LockManager }
    if (this.#giveBack || !locks) return Promise.resolve(true)
    return new Promise(resolve => {
      let giveBack: Letting | undefined
      const hold = (lock: Lock | null) => {
        resolve(lock !== null)
        if (!lock) return undefined
        return new Promise<void>(end => {
          giveBack = end
          this.#giveBack = end
        })
      }
      locks.request(this.name, how === 'now' ? { steal: true } : { ifAvailable: true }, hold).catch(() => {
        // Some browsers refuse locks altogether.
        if (!giveBack) return resolve(true)
        if (this.#giveBack !== giveBack) return
        this.#giveBack = undefined
        onTakenAway()
      })
    })
  }

  giveBack(): void {
    this.#giveBack?.()
    this.#giveBack = undefined
  }
}
