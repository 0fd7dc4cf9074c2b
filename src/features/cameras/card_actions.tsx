import type { ComponentType } from 'react'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import type { ChangedEvent } from '../../models/camera/changed_event'
import { isAskable } from '../../models/camera/on_demand_offer'
import styles from './card_actions.module.css'
import { canUpdate, FirmwareButton } from './firmware_button'
import { OnDemandButton } from './on_demand_button'

interface CardAction {
  readonly key: string
  readonly isOffered: (camera: AppCameraModel, events: readonly ChangedEvent[]) => boolean
  readonly Control: ComponentType<{ readonly camera: AppCameraModel }>
}

/** All that a card can offer, two in a row. What isn't offered leaves no gap. */
const cardActions: readonly CardAction[] = [
  { key: 'onDemand', isOffered: isAskable, Control: OnDemandButton },
  { key: 'firmware', isOffered: canUpdate, Control: FirmwareButton },
]

export const actionsOf = (camera: AppCameraModel, events: readonly ChangedEvent[]): readonly CardAction[] =>
  cardActions.filter(({ isOffered }) => isOffered(camera, events))

const rowPx = 48
const gapPx = 8

/** As the style sheet has it: the list knows the height of an open card before it is drawn. */
export const actionsHeight = (count: number, textScale: number): number =>
  count === 0 ? 0 : Math.ceil(count / 2) * (rowPx * textScale + gapPx) + gapPx

interface ActionsProps {
  readonly camera: AppCameraModel
  readonly actions: readonly CardAction[]
}

export function ActionsWidget({ camera, actions }: ActionsProps) {
  return (
    <div className={styles.actions}>
      {actions.map(({ key, Control }) => (
        <Control key={key} camera={camera} />
      ))}
    </div>
  )
}
