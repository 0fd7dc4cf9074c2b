import type { ComponentType } from 'react'
import type { Observable } from 'rxjs'
import type { Get } from '../../kernel/scope'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import type { ChangedEvent } from '../../models/camera/changed_event'

/** What else may decide, beside the device's record, whether its card has a part. */
export interface CardMoment {
  readonly get: Get
  /** What the device reports. */
  readonly events: readonly ChangedEvent[]
  /** How the user likes to see their devices: as short rows, or with large photos. */
  readonly view: 'list' | 'item'
  /** Whether the user has opened the card. */
  readonly isOpen: boolean
}

interface Part {
  /** Its name among the feature's. */
  readonly key: string
  /** Asked for every device of the list, whose height depends on it: so it answers at once, from what is known. */
  readonly isShown: (camera: AppCameraModel, moment: CardMoment) => boolean
  /** Tells when `isShown` may answer otherwise though device and reports are the same. */
  readonly changes?: (get: Get) => Observable<unknown>
}

interface DrawnPart extends Part {
  readonly Content: ComponentType<{ readonly camera: AppCameraModel }>
}

/** A strip above the device, or below its head: a replacement that is under way, a feeder's week. */
export interface StripPart extends DrawnPart {
  readonly place: 'above' | 'below'
  /** It gets exactly that. `textScale` is 1 for usual text and 1.9 for the largest. */
  readonly heightPx: (textScale: number, widthPx: number) => number
}

/** The next step of a device that isn't at work, or not fully. It is a `Button`; the first that is shown has the place. */
export interface ButtonPart extends DrawnPart {
  readonly place: 'button'
  /** Of a device that has nothing else to show: a tap on it leads there too. */
  readonly tap?: Pick<TapPart, 'label' | 'open' | 'load'>
}

export const actionRanks = ['first', 'usual', 'last'] as const

/** A `Button` among those of an opened card. */
export interface ActionPart extends DrawnPart {
  readonly place: 'action'
  /** Among the others: what the device is there for comes first. */
  readonly rank: (typeof actionRanks)[number]
  /** Needs nothing of the device, which may be out of service. */
  readonly isForIdle?: true
}

/** Where a tap on the device leads. */
export interface TapPart extends Part {
  readonly place: 'tap'
  /** For who doesn't see the card: what a tap opens. */
  readonly label: (name: string) => string
  readonly open: (get: Get, camera: AppCameraModel) => void
  /** Gets ready as soon as a finger is on the card. */
  readonly load?: () => Promise<unknown>
}

/**
 * What a feature adds to the cards of the list of cameras. It stands in `cardParts` in the feature's `card_parts.ts`,
 * where the list finds it. That file comes with the list: what it draws should load by itself when it is large.
 */
export type CardPart = StripPart | ButtonPart | ActionPart | TapPart
