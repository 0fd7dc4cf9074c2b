/*
 * Decides whether a card may offer a firmware update, and draws the button that requests it. A tap
 * loads the camera's status, checks the battery, asks the user and then sends the request. The
 * button is busy during the request itself, not during the earlier steps.
 */
import { CircleArrowUp } from 'lucide-react'
import { useState } from 'react'
import { CamerasBloc } from '../../../domain/devices/cameras_bloc'
import type { DeviceCardState } from '../../../domain/home/device_card_button_or_notice'
import { Feedback } from '../../../kernel/feedback'
import { useDependency } from '../../../kernel/page_context'
import { getTestIdAttributes } from '../../../kernel/test_attributes'
import { isSimActivated } from '../../../models/camera/activation_state'
import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import { hasEnoughBatteryForFirmwareUpdate } from '../../../models/camera/battery'
import { hasPermission } from '../../../models/camera/device_access_rights'
import { deviceTypeOf } from '../../../models/camera/device_kind'
import { hasRunningPlan } from '../../../models/camera/running_plan'
import { ConfirmationDialog } from '../../../widgets/frames/confirmation_dialog'
import { Button } from '../../../widgets/touch/button'
import { FirmwareUpdateUseCase } from '../firmware_update_use_case'
import { deviceCardActionTexts as texts } from './device_card_action_texts'

/**
 * The conditions must hold together. For example, the events `newFW` and `pendingFW` together give
 * false, so an update that is already pending isn't offered again.
 */
export const canUpdateFirmware = (camera: AppCameraModel, { events }: Pick<DeviceCardState, 'events'>): boolean =>
  events.includes('newFW') &&
  !events.includes('pendingFW') &&
  deviceTypeOf(camera.model) === 'camera' &&
  isSimActivated(camera) &&
  hasRunningPlan(camera) &&
  hasPermission(camera, 'firmwareUpdate')

/**
 * Requests a firmware update, unless the battery is too low: a camera that ran out of battery during the update would
 * be unusable.
 */
export function UpdateCameraFirmwareButton({ camera }: { readonly camera: AppCameraModel }) {
  const cameras = useDependency(CamerasBloc)
  const firmware = useDependency(FirmwareUpdateUseCase)
  const feedback = useDependency(Feedback)
  const [isWorking, setIsWorking] = useState(false)
  const { id, name } = camera

  const update = async () => {
    // The battery check below needs reported values, so it uses this camera rather than the one
    // from the props. Without a result, the tap ends here with no dialog.
    const current = await cameras.getWithStatus(camera)
    if (!current) return
    // Checked before the question, so that the user isn't asked to agree to an update that would
    // then be refused.
    if (!hasEnoughBatteryForFirmwareUpdate(current))
      return feedback.showMessage(texts.updateNeedsBattery(name), { type: 'error' })
    const question = { title: texts.updateTitle, message: texts.updateMessage(name), action: texts.updateFirmware }
    if (!(await feedback.dialog(ConfirmationDialog, question))) return
    // Removes an earlier message, such as the failure of a previous attempt, before the new
    // request starts.
    feedback.clearMessage()
    setIsWorking(true)
    try {
      await firmware.update(id)
      feedback.showMessage(texts.updateAsked(name), { type: 'successful' })
    } catch (error) {
      feedback.showFailure(error, texts.updateFailed(name))
    } finally {
      // Runs after success and failure alike. Otherwise, a failed request would leave the button
      // busy and block another try.
      setIsWorking(false)
    }
  }
  return (
    <Button
      look="outlined"
      icon={CircleArrowUp}
      isWorking={isWorking}
      onClick={() => void update()}
      {...getTestIdAttributes('deviceList_update', { value: name })}
    >
      {texts.updateFirmware}
    </Button>
  )
}
