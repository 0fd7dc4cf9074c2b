import type { Observable, Subscription } from 'rxjs'
import type { LocationCoordinates } from '../models/location_coordinates'
import type { CameraMove } from './map_view'
import { Throttler } from './throttler'

interface FollowOptions {
  readonly currentPosition: LocationCoordinates
  /** Asked for anew while the map turns; one question at a time. */
  readonly getCurrentPosition?: () => Promise<LocationCoordinates | undefined>
  readonly updateBearingDelayMs?: number
}

/** Turns the map with the phone and keeps the user in its middle. */
export class CompassFollow {
  #turning: Subscription | undefined

  constructor(
    private readonly bearings: Observable<number>,
    private readonly moveCamera: (move: CameraMove) => void,
    private readonly now?: () => number,
  ) {}

  start({ currentPosition, getCurrentPosition, updateBearingDelayMs = 300 }: FollowOptions): void {
    this.#turning?.unsubscribe()
    const pace = new Throttler(updateBearingDelayMs, this.now)
    let point = currentPosition
    let isAsking = false
    const ask = async () => {
      if (isAsking || !getCurrentPosition) return
      isAsking = true
      // Without an answer the last place counts.
      point = (await getCurrentPosition().catch(() => undefined)) ?? point
      isAsking = false
    }
    this.#turning = this.bearings.subscribe(bearing =>
      pace.run(() => {
        void ask()
        this.moveCamera({ point, bearing })
      }),
    )
  }

  /** North is up again. */
  stop(): void {
    if (!this.#turning) return
    this.dispose()
    this.moveCamera({ bearing: 0 })
  }

  dispose(): void {
    this.#turning?.unsubscribe()
    this.#turning = undefined
  }
}
