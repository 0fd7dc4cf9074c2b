import { Trash2 } from 'lucide-react'
import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { CameraSharingUseCase } from '../../domain/devices/camera_sharing_use_case'
import { commonTexts } from '../../kernel/common_texts'
import { AppFailure } from '../../kernel/failure'
import { type DialogProps, Feedback } from '../../kernel/feedback'
import { marked } from '../../kernel/labels'
import { useInstance } from '../../kernel/page_context'
import { hasPermission } from '../../models/camera/access_rights'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import { deviceTypeOf } from '../../models/camera/device_kind'
import { DialogTextButton, PlainDialog } from '../../widgets/frames/dialog_frames'
import { Button, IconButton } from '../../widgets/touch/button'
import { sharingTexts as texts } from './sharing_texts'

interface RemoveSharedProps {
  readonly camera: AppCameraModel
  readonly className?: string | undefined
}

/** Who may only look at a device has nothing else to do with it. A weather station shows its readings all the same. */
export const isRemovedInCorner = (camera: AppCameraModel): boolean =>
  camera.isForeign && !hasPermission(camera, 'changeSettings') && deviceTypeOf(camera.model) !== 'weatherStation'

export const isRemovedByAction = (camera: AppCameraModel): boolean => camera.isForeign && !isRemovedInCorner(camera)

/** Gives up a device that somebody else shares with the user. */
export function RemoveSharedButton({ camera }: RemoveSharedProps) {
  const remove = useRemoval(camera)
  return (
    <Button
      look="outlined"
      icon={Trash2}
      onClick={() => void remove()}
      {...marked('deviceList_remove_shared', { value: camera.name })}
    >
      {texts.actionRemove}
    </Button>
  )
}

/** The same, where there is no room for a word. */
export function RemoveSharedIcon({ camera, className }: RemoveSharedProps) {
  const remove = useRemoval(camera)
  return (
    <IconButton
      icon={Trash2}
      className={className ?? ''}
      onClick={() => void remove()}
      {...marked('deviceList_remove_shared', { value: camera.name })}
      aria-label={texts.removeNamed(camera.name)}
    />
  )
}

function useRemoval(camera: AppCameraModel): () => Promise<void> {
  const sharing = useInstance(CameraSharingUseCase)
  const feedback = useInstance(Feedback)
  const analytics = useInstance(AnalyticsUseCase)
  const { id, name } = camera

  return async () => {
    const about = { 'IMEI Number': id, Type: 'Shared' }
    analytics.track('Device Remove', about)
    const isSure = await feedback.dialog(RemoveDialog, camera)
    analytics.track(isSure ? 'Device Remove_Confirm' : 'Device Remove_Cancel', about)
    if (!isSure) return
    try {
      await feedback.whileLoading(sharing.refuseShare(id), texts.camerasSharingProgressRemovingTitle)
      feedback.showMessage(texts.cameraSharingSharedCameraRemoveSuccessMessage(name), { type: 'successful' })
    } catch (error) {
      if (AppFailure.from(error).kind === 'cancelled') return
      feedback.showMessage(texts.cameraSharingSharedCameraRemoveErrorMessage, { type: 'error' })
    }
  }
}

function RemoveDialog({ argument, close }: DialogProps<AppCameraModel, boolean>) {
  return (
    <PlainDialog
      title={texts.camerasSharingRemoveDialogTitle}
      actions={
        <>
          <DialogTextButton label={commonTexts.actionCancel} onPressed={() => close(false)} />
          <DialogTextButton label={texts.actionRemove} tone="danger" onPressed={() => close(true)} />
        </>
      }
    >
      {texts.camerasSharingRemoveDialogMessage(argument.name, argument.ownerName ?? '')}
    </PlainDialog>
  )
}
