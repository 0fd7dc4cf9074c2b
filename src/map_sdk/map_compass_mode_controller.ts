import type { Observable, Subscription } from 'rxjs'
import type { LocationCoordinates } from '../models/location_coordinates'
import type { MapMoveOptions } from './map_view'
import { Throttler } from './throttler'

interface FollowOptions {
  readonly currentPosition: LocationCoordinates
  /** Locates the user again while the map follows the compass. Never called before the previous call has ended. */
  readonly getCurrentPosition?: () => Promise<LocationCoordinates | undefined>
  readonly updateBearingDelayMs?: number
}

/** Rotates the map with the phone and keeps the user's location in the center. */
export class MapCompassModeController {
  #bearingUpdates: Subscription | undefined

  constructor(
    private readonly bearings: Observable<number>,
    private readonly moveCamera: (move: MapMoveOptions) => void,
    private readonly now?: () => number,
  ) {}

  start({ currentPosition, getCurrentPosition, updateBearingDelayMs = 300 }: FollowOptions): void {
    this.#bearingUpdates?.unsubscribe()
    const throttler = new Throttler(updateBearingDelayMs, this.now)
    let point = currentPosition
    let isLocating = false
    const updatePoint = async () => {
      if (isLocating || !getCurrentPosition) return
      isLocating = true
      // Keeps the last position if the current one can't be determined.
      point = (await getCurrentPosition().catch(() => undefined)) ?? point
      isLocating = false
    }
    this.#bearingUpdates = this.bearings.subscribe(bearing =>
      throttler.run(() => {
        void updatePoint()
        this.moveCamera({ point, bearing })
      }),
    )
  }

  /** Stops following the compass, and turns the map back to north. */
  stop(): void {
    if (!this.#bearingUpdates) return
    this.dispose()
    this.moveCamera({ bearing: 0 })
  }

  dispose(): void {
    this.#bearingUpdates?.unsubscribe()
    this.#bearingUpdates = undefined
  }
}
