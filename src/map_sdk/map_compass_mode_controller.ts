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
function smoothHeading(previous: number, next: number): number {
  const turn = wrapDegrees(next - previous + 180) - 180
  return wrapDegrees(previous + turn * Math.min(1, Math.abs(turn) / realTurnDegrees))
}

/** Rotates the map with the phone and keeps the user's location in the center. */
export class MapCompassModeController {
  #headingUpdates: Subscription | undefined

  constructor(
    private readonly headings: Observable<number>,
    private readonly moveCamera: (move: MapMoveOptions) => void,
    private readonly now?: () => number,
  ) {}

  start({ currentPosition, getCurrentPosition, updateBearingDelayMs = 300 }: FollowOptions): void {
    this.#headingUpdates?.unsubscribe()
    const throttler = new Throttler(updateBearingDelayMs, this.now)
    let point = currentPosition
    let mapBearing: number | undefined
    this.#headingUpdates = this.headings.pipe(scan(smoothHeading)).subscribe(heading => {
      if (mapBearing !== undefined && getAngleBetween(heading, mapBearing) < minTurnDegrees) return
      throttler.run(() => {
        mapBearing = heading
        point = getCurrentPosition?.() ?? point
        this.moveCamera({ point, bearing: heading })
      })
    })
  }

  /** Stops following the compass, and turns the map back to north. */
  stop(): void {
    if (!this.#headingUpdates) return
    this.dispose()
    this.moveCamera({ bearing: 0 })
  }

  dispose(): void {
    this.#headingUpdates?.unsubscribe()
    this.#headingUpdates = undefined
  }
}
