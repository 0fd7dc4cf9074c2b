/*
 * Draws the capture button for a camera that can't take requests yet and leaves the question, the
 * request and the messages to `EnablePhotoRequestsFlow`. The button itself keeps just the busy
 * state, which the flow switches on through a callback.
 */
import { Camera } from 'lucide-react'
import { useState } from 'react'
import { useDependency } from '../../../kernel/page_context'
import { getTestIdAttributes } from '../../../kernel/test_attributes'
import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import { Button } from '../../../widgets/touch/button'
import { deviceCardActionTexts as texts } from './device_card_action_texts'
import { EnablePhotoRequestsFlow } from './enable_photo_requests_flow'

/**
 * A button that offers to turn on requests for photos and videos. Shown instead of `RequestPhotoOrVideoButton` while
 * the camera doesn't accept such requests.
 */
export function EnablePhotoRequestsButton({ camera }: { readonly camera: AppCameraModel }) {
  const flow = useDependency(EnablePhotoRequestsFlow)
  const [isWorking, setIsWorking] = useState(false)
  const turnOn = async () => {
    // The callback runs after the user has agreed, so the button isn't busy while the question is
    // open. `offer` handles its own failures, so the next line is reached after a refusal or an
    // error, too.
    await flow.offer(camera, () => setIsWorking(true))
    setIsWorking(false)
  }
  return (
    <Button
      look="outlined"
      icon={Camera}
      isWorking={isWorking}
      onClick={() => void turnOn()}
      {...getTestIdAttributes('deviceList_onDemand', { value: camera.name })}
    >
      <span {...getTestIdAttributes('on_demand_disable')}>{texts.camerasOnDemand}</span>
    </Button>
  )
}
