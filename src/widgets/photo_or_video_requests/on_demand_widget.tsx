import { Check, Clock, Hourglass } from 'lucide-react'
import type { ReactNode } from 'react'
import type { LocalPhotoOrVideoRequestState } from '../../domain/devices/photo_or_video_requests/photo_or_video_request_bloc'
import { type AppCameraModel, isOverAnHourOld } from '../../models/camera/app_camera_model'
import type { OnDemandState } from '../../models/camera/current_camera_activity'
import { Icon } from '../icons/icon'
import { Spinner } from '../touch/spinner'
import styles from './on_demand_widget.module.css'
import { photoOrVideoRequestProgressTexts as texts } from './photo_or_video_request_progress_texts'

interface Step {
  readonly sign: ReactNode
  readonly text: string
  readonly tone?: 'problem' | 'done'
}

const ring = <Spinner size={14} isImmediate />
const activating: Step = { sign: <Icon of={Clock} size={16} />, text: texts.camerasODActivating }
const waiting: Step = { sign: ring, text: texts.camerasODWaiting }

const steps: Partial<Record<OnDemandState, Step>> = {
  onDemandRequested: activating,
  onDemandPending: activating,
  photoRequested: waiting,
  videoRequested: waiting,
  photoConfirmed: { sign: ring, text: texts.camerasODUploading },
  photoUploaded: { sign: <Icon of={Check} size={16} />, text: texts.camerasODReady, tone: 'done' },
}

/**
 * Progress of the latest request for a new photo or video from a camera. Undefined if there is nothing to show, or if
 * the camera's state is outdated: the photo has long arrived then, or never will.
 */
export function getPhotoOrVideoRequestStatusLabel(
  { onDemandState: state, activityReceivedAt }: Pick<AppCameraModel, 'onDemandState' | 'activityReceivedAt'>,
  moment: LocalPhotoOrVideoRequestState | undefined,
): Step | undefined {
  if (moment === 'sending') return { sign: ring, text: texts.sending }
  if (moment === 'timedOut') {
    const sign = <Icon of={state === 'onDemandTimeout' ? Clock : Hourglass} size={16} />
    return { sign, text: texts.camerasODTimeout, tone: 'problem' }
  }
  return state && !isOverAnHourOld(activityReceivedAt) ? steps[state] : undefined
}

export function OnDemandWidget({ step }: { readonly step: Step }) {
  return (
    <span className={styles.step} data-tone={step.tone} role="status" data-testid="deviceList_onDemand_state">
      {step.sign}
      {step.text}
    </span>
  )
}
