import { Trash2 } from 'lucide-react'
import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { CameraSharingUseCase } from '../../domain/devices/camera_sharing_use_case'
import { commonTexts } from '../../kernel/common_texts'
import { AppFailure } from '../../kernel/failure'
import { type DialogProps, Feedback } from '../../kernel/feedback'
import { marked } from '../../kernel/labels'
import { useInstance } from '../../kernel/page_context'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import { DialogTextButton, PlainDialog } from '../../widgets/frames/dialog_frames'
import { Button } from '../../widgets/touch/button'
import { sharingTexts as texts } from './sharing_texts'

/** Gives up a device that somebody else shares with the user. */
export function RemoveSharedButton({ camera }: { readonly camera: AppCameraModel }) {
  const sharing = useInstance(CameraSharingUseCase)
  const feedback = useInstance(Feedback)
  const analytics = useInstance(AnalyticsUseCase)
  const { id, name } = camera

  const remove = async () => {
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
  return (
    <Button
      look="outlined"
      icon={Trash2}
      onClick={() => void remove()}
      {...marked('deviceList_remove_shared', { value: name })}
      aria-label={texts.removeNamed(name)}
    >
      {texts.actionRemove}
    </Button>
  )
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
