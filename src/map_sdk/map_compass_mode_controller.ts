import { type Observable, type Subscription, scan } from 'rxjs'
import type { LocationCoordinates } from '../models/location_coordinates'
import { getAngleBetween, wrapDegrees } from '../utils/wrap_degrees'
import type { MapMoveOptions } from './map_view'
import { Throttler } from './throttler'

interface FollowOptions {
  readonly currentPosition: LocationCoordinates
  /** Returns the user's position while the map follows the compass. If it's unknown, the map keeps the last one. */
  readonly getCurrentPosition?: () => LocationCoordinates | undefined
  readonly updateBearingDelayMs?: number
}

/** The sensor reports tiny turns all the time. Without this limit, each of them would redraw the map. */
const minTurnDegrees = 1
/** A turn by at least this angle is real. Smaller ones may come from a trembling hand or sensor. */
const realTurnDegrees = 10

/** Follows real turns at once. The smaller a turn is, the less it counts. */
function smoothBearing(previous: number, next: number): number {
  const turn = wrapDegrees(next - previous + 180) - 180
  return wrapDegrees(previous + turn * Math.min(1, Math.abs(turn) / realTurnDegrees))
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
    let mapBearing: number | undefined
    this.#bearingUpdates = this.bearings.pipe(scan(smoothBearing)).subscribe(bearing => {
      if (mapBearing !== undefined && getAngleBetween(bearing, mapBearing) < minTurnDegrees) return
      throttler.run(() => {
        mapBearing = bearing
        point = getCurrentPosition?.() ?? point
        this.moveCamera({ point, bearing })
      })
    })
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
