import { Faults } from './faults'
import { Sessions } from './sessions'
import { createWorld, type World } from './world/world'

/** All that the local cloud remembers between two requests. */
export class Cloud {
  readonly faults = new Faults()
  readonly sessions = new Sessions()
  world: World = this.#open()
  /** How long a device takes for one step, such as taking the picture it was asked for. */
  paceMs = 1500
  mediaPort = 0
  /** How to end what devices keep open, such as a live view. */
  readonly openThings = new Set<() => void>()
  #waiting = new Set<NodeJS.Timeout>()

  /** A device does something in its own time. */
  later(action: () => void, steps = 1): void {
    const timer = setTimeout(() => {
      this.#waiting.delete(timer)
      action()
    }, steps * this.paceMs)
    this.#waiting.add(timer)
  }

  /** Devices stop what they are doing. */
  stop(): void {
    for (const timer of this.#waiting) clearTimeout(timer)
    this.#waiting.clear()
    for (const end of this.openThings) end()
    this.openThings.clear()
  }

  reset(): void {
    this.stop()
    this.paceMs = 1500
    this.faults.reset()
    this.sessions.reset()
    this.world = this.#open()
  }

  #open(): World {
    const world = createWorld('quarrow', Date.now())
    // The pictures take the longest. They are ready when the app asks for them, and nobody waits for them here.
    setImmediate(() => world.media)
    return world
  }
}
