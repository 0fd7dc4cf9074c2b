import { Observable } from 'rxjs'
import { provideWhileAppIsOpen } from '../kernel/scope'

const windowSize = 10
const minSamples = 5
const sampleMs = 200
/** Squared acceleration, in (m/s²)², below which the phone counts as still. */
const stillBelow = 0.0484

/** Decides from the latest accelerations, without gravity, whether the phone is still. */
export class PhoneStillnessDetector {
  readonly #window: number[] = []

  /** Adds a sample. Returns whether the phone is still, or undefined until there are enough samples. */
  add(x: number, y: number, z: number): boolean | undefined {
    this.#window.push(x * x + y * y + z * z)
    if (this.#window.length > windowSize) this.#window.shift()
    if (this.#window.length < minSamples) return undefined
    return this.#window.reduce((sum, each) => sum + each, 0) / this.#window.length < stillBelow
  }
}

interface MotionEvents {
  requestPermission?(): Promise<string>
}

/** Detects whether the phone is being carried. Emits nothing on phones without the sensor. */
export class PhoneStillnessMonitor {
  static readonly provided = provideWhileAppIsOpen(() => new PhoneStillnessMonitor())

  /** Asks for permission, which some phones need. Call this right after a tap. */
  async requestPermission(): Promise<void> {
    await (globalThis.DeviceMotionEvent as MotionEvents | undefined)?.requestPermission?.().catch(() => undefined)
  }

  readonly isStill: Observable<boolean> = new Observable(subscriber => {
    const stillness = new PhoneStillnessDetector()
    let [last, lastAt]: [boolean, number] = [false, Number.NEGATIVE_INFINITY]
    const listen = ({ acceleration, timeStamp }: DeviceMotionEvent) => {
      const { x, y, z } = acceleration ?? {}
      if (typeof x !== 'number' || typeof y !== 'number' || typeof z !== 'number') return
      if (timeStamp - lastAt < sampleMs) return
      lastAt = timeStamp
      const isStill = stillness.add(x, y, z)
      if (isStill === undefined || isStill === last) return
      last = isStill
      subscriber.next(isStill)
    }
    addEventListener('devicemotion', listen)
    return () => removeEventListener('devicemotion', listen)
  })
}
