import type { ComponentType } from 'react'
import type { Observable } from 'rxjs'
import type { DependencyGetter } from '../../kernel/scope'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import type { ChangedEvent } from '../../models/camera/device_status_changes'

/** Determines, together with the device itself, which buttons and notices the device's card shows. */
export interface DeviceCardState {
  readonly get: DependencyGetter
  /** The device's current status events, such as a low battery or a full SD card. */
  readonly events: readonly ChangedEvent[]
  /** The view of the list: compact rows, or large photos. */
  readonly view: 'list' | 'item'
  /** Whether the card is expanded. */
  readonly isOpen: boolean
}

interface CardAddition {
  /** Identifies the button or notice. Has to be unique within the feature. */
  readonly key: string
  /** Whether the device's card has this button or notice. Called at each rendering, so it can't load anything. */
  readonly isShown: (camera: AppCameraModel, moment: DeviceCardState) => boolean
  /** Emits when `isShown` may return another result for the same device and events. */
  readonly changes?: (get: DependencyGetter) => Observable<unknown>
}

interface DrawnAddition extends CardAddition {
  readonly Content: ComponentType<{ readonly camera: AppCameraModel }>
}

/** A strip above or below the main area of a card, such as the weekly calendar of a feeder. */
export interface DeviceCardExtraSection extends DrawnAddition {
  readonly place: 'above' | 'below'
  /** The exact height of this part of the card, in the unit that grows with the user's text size. */
  readonly heightRem: number
}

/**
 * A `Button` on the card of a device that doesn't work, or only partly. The button leads to the next step, such as
 * finishing the setup. If several features offer a button, the card only shows the first.
 */
export interface DeviceCardNextStepButton extends DrawnAddition {
  readonly place: 'button'
  /**
   * If set, a tap anywhere on the card does the same as the button. Set this for devices that have no other page to
   * open.
   */
  readonly tap?: Pick<DeviceCardTapHandler, 'label' | 'open' | 'load'>
}

export const deviceCardActionPositions = ['first', 'usual', 'last'] as const

/** A `Button` in an expanded card. */
export interface DeviceCardAction extends DrawnAddition {
  readonly place: 'action'
  /** The position among the other actions. The main functions of the device come first. */
  readonly rank: (typeof deviceCardActionPositions)[number]
  readonly isShownOutOfService?: true
}

/** Opens a page when the user taps the device card. */
export interface DeviceCardTapHandler extends CardAddition {
  readonly place: 'tap'
  /** The accessible name of the card's tap target. */
  readonly label: (name: string) => string
  readonly open: (get: DependencyGetter, camera: AppCameraModel) => void
  /** Preloads the page that `open` shows. Called as soon as the user touches the card. */
  readonly load?: () => Promise<unknown>
}

/**
 * A button, notice or tap action that a feature adds to the cards in the list of cameras. Export it in
 * `deviceCardButtonsAndNotices` from the feature's `device_card_buttons_and_notices.ts`, where the list finds it. That
 * file is loaded together with the list, so large components should be loaded on demand.
 */
export type DeviceCardButtonOrNotice =
  DeviceCardExtraSection | DeviceCardNextStepButton | DeviceCardAction | DeviceCardTapHandler
