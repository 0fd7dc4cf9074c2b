import type { ComponentType } from 'react'
import { hasPermission } from '../../../models/camera/access_rights'
import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import type { ChangedEvent } from '../../../models/camera/changed_event'
import { supportsLiveView } from '../../../models/camera/device_kind'
import { isLiveViewAvailable } from '../../../models/camera/live_view_button_state'
import { isAskable } from '../../../models/camera/on_demand_offer'
import styles from './card_actions.module.css'
import { canUpdate, FirmwareButton } from './firmware_button'
import { LiveViewButton } from './live_view_button'
import { OnDemandButton } from './on_demand_button'
import { needsPlan, PlanButton } from './plan_button'
import { RemoveSharedButton } from './remove_shared_button'
import { SettingsButton } from './settings_button'

export interface CardAction {
  readonly key: string
  readonly isOffered: (camera: AppCameraModel, events: readonly ChangedEvent[]) => boolean
  readonly Control: ComponentType<{ readonly camera: AppCameraModel }>
  /** Needs nothing of the device, which may be out of service. */
  readonly isForIdle?: true
}

/** Keeps its place until the plan is there that decides about it: an open card mustn't grow under the finger. */
const mayHaveLiveView = (camera: AppCameraModel) =>
  isLiveViewAvailable(camera) || (!camera.isPlanKnown && !camera.isForeign && supportsLiveView(camera.model))

/** All that a card can offer, two in a row. What isn't offered leaves no gap. */
export const cardActions: readonly CardAction[] = [
  { key: 'liveView', isOffered: mayHaveLiveView, Control: LiveViewButton },
  { key: 'onDemand', isOffered: isAskable, Control: OnDemandButton },
  { key: 'settings', isOffered: camera => hasPermission(camera, 'changeSettings'), Control: SettingsButton },
  { key: 'firmware', isOffered: canUpdate, Control: FirmwareButton },
  { key: 'plan', isOffered: needsPlan, Control: PlanButton },
  { key: 'removeShared', isOffered: ({ isForeign }) => isForeign, Control: RemoveSharedButton, isForIdle: true },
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
