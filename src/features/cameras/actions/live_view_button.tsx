/*
 * Draws a card's live view button and hands each tap to `LiveViewFlow.start`.
 * `isLiveViewAvailable` decides whether the button can be pressed; the flow then works out the
 * exact state and opens the page or shows a dialog or message. The button keeps no busy state,
 * since the flow ignores taps while it is starting.
 */
import { useDependency } from '../../../kernel/page_context'
import { getTestIdAttributes } from '../../../kernel/test_attributes'
import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import { isLiveViewAvailable } from '../../../models/camera/live_view_button_state'
import { LiveViewIcon } from '../../../widgets/icons/assets/live_view'
import { Button } from '../../../widgets/touch/button'
import { LiveViewFlow } from './live_view_flow'
import { liveViewFlowTexts as texts } from './live_view_flow_texts'

/** Starts a camera's live view, or explains why that's not possible. */
export function LiveViewButton({ camera }: { readonly camera: AppCameraModel }) {
  const flow = useDependency(LiveViewFlow)
  return (
    <Button
      look="outlined"
      icon={LiveViewIcon}
      disabled={!isLiveViewAvailable(camera)}
      onClick={() => void flow.start(camera)}
      {...getTestIdAttributes('deviceList_live_view', { value: camera.name })}
      aria-label={texts.liveViewOf(camera.name)}
    >
      {texts.liveView}
    </Button>
  )
}
