import type { ComponentType } from 'react'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import type { ChangedEvent } from '../../models/camera/changed_event'
import { isAskable } from '../../models/camera/on_demand_offer'
import styles from './card_actions.module.css'
import { canUpdate, FirmwareButton } from './firmware_button'
import { OnDemandButton } from './on_demand_button'

export interface CardAction {
  readonly key: string
  readonly isOffered: (camera: AppCameraModel, events: readonly ChangedEvent[]) => boolean
  readonly Control: ComponentType<{ readonly camera: AppCameraModel }>
}

/** All that a card can offer, two in a row. What isn't offered leaves no gap. */
export const cardActions: readonly CardAction[] = [
  { key: 'onDemand', isOffered: isAskable, Control: OnDemandButton },
  { key: 'firmware', isOffered: canUpdate, Control: FirmwareButton },
]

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
