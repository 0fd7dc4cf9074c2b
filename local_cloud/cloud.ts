import { Faults } from './faults'
import { Sessions } from './sessions'
import { createWorld, type World } from './world/world'

/** The state of a local cloud: users, devices and media in `world`, the sessions, and the faults to simulate. */
export class Cloud {
  readonly faults = new Faults()
  readonly sessions = new Sessions()
  world: World = this.#createWorld()
  /** Milliseconds that a simulated device takes for one step of an action, such as waking up. */
  paceMs = 1500
  mediaPort = 0
  /** Functions that close open connections, such as WebSockets and live views. They run when the local cloud stops. */
  readonly closeFunctions = new Set<() => void>()
  #timers = new Set<NodeJS.Timeout>()

  /** Runs an action later, to simulate the time that a device takes. The delay is `steps` times `paceMs`. */
  later(action: () => void, steps = 1): void {
    const timer = setTimeout(() => {
      this.#timers.delete(timer)
      action()
    }, steps * this.paceMs)
    this.#timers.add(timer)
  }

  /** Cancels the delayed actions of devices, and closes all open connections. */
  stop(): void {
    for (const timer of this.#timers) clearTimeout(timer)
    this.#timers.clear()
    for (const close of this.closeFunctions) close()
    this.closeFunctions.clear()
  }

  reset(): void {
    this.stop()
    this.paceMs = 1500
    this.faults.reset()
    this.sessions.reset()
    this.world = this.#createWorld()
  }

  #createWorld(): World {
    const world = createWorld('quarrow', Date.now())
    // Creating the media takes longest. It starts now, so that the app's first request doesn't have to wait.
    setImmediate(() => world.media)
    return world
  }
}
