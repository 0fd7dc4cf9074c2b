import { Trash2 } from 'lucide-react'
import { AnalyticsUseCase } from '../../../diagnostics/analytics_use_case'
import { CameraSharingUseCase } from '../../../domain/devices/camera_sharing_use_case'
import { Feedback } from '../../../kernel/feedback'
import { useDependency } from '../../../kernel/page_context'
import { getTestIdAttributes } from '../../../kernel/test_attributes'
import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import { ConfirmationDialog } from '../../../widgets/frames/confirmation_dialog'
import { receivedDeviceShareTexts as texts } from '../../../widgets/sharing/received_device_share_texts'
import { Button } from '../../../widgets/touch/button'

/** Removes a device that somebody else shares with the user. */
export function RemoveSharedDeviceButton({ camera }: { readonly camera: AppCameraModel }) {
  const sharing = useDependency(CameraSharingUseCase)
  const feedback = useDependency(Feedback)
  const analytics = useDependency(AnalyticsUseCase)
  const { id, name } = camera

  const remove = async () => {
    const properties = { 'IMEI Number': id, Type: 'Shared' }
    analytics.track('Device Remove', properties)
    const isSure = await feedback.dialog(ConfirmationDialog, {
      title: texts.camerasSharingRemoveDialogTitle,
      message: texts.camerasSharingRemoveDialogMessage(name, camera.ownerName ?? ''),
      action: texts.actionRemove,
      tone: 'danger',
    })
    analytics.track(isSure ? 'Device Remove_Confirm' : 'Device Remove_Cancel', properties)
    if (!isSure) return
    const done = texts.cameraSharingSharedCameraRemoveSuccessMessage(name)
    const failed = texts.cameraSharingSharedCameraRemoveErrorMessage
    const title = texts.camerasSharingProgressRemovingTitle
    await feedback.change(sharing.refuseShare(id), { done, failed }, { showsSuccess: true, title })
  }
  return (
    <Button
      look="outlined"
      icon={Trash2}
      onClick={() => void remove()}
      {...getTestIdAttributes('deviceList_remove_shared', { value: name })}
      aria-label={texts.removeNamed(name)}
    >
      <span {...getTestIdAttributes('deviceList_remove', { value: name })}>{texts.actionRemove}</span>
    </Button>
  )
}
