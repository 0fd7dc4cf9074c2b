import { isHopperFilled } from '../../models/camera/feeder_request_rules'
import { Hopper5, Hopper10, Hopper20, Hopper40, Hopper60, Hopper80, Hopper100 } from '../icons/assets/status'
import type { IconComponent } from '../icons/icon'

interface HopperLevel {
  /** The level as text, for the user and for end-to-end tests. */
  readonly value: string
  readonly icon: IconComponent
  /** Whether the user should refill the hopper. */
  readonly isLow: boolean
}

const steps: readonly (readonly [upTo: number, icon: IconComponent])[] = [
  [5, Hopper5],
  [10, Hopper10],
  [20, Hopper20],
  [40, Hopper40],
  [60, Hopper60],
  [80, Hopper80],
]

/** Returns how a hopper's feed level is shown. Undefined until the feeder has reported the level. */
export function getHopperIconAndText(feedLevel: number | undefined): HopperLevel | undefined {
  if (feedLevel === undefined) return undefined
  const [upTo, icon] = steps.find(([step]) => feedLevel <= step) ?? [100, Hopper100]
  return { value: `${upTo}%`, icon, isLow: !isHopperFilled({ feedLevel }) }
}
