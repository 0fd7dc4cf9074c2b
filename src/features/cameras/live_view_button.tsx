/*
 * Draws a button that hands its camera to a LiveViewFlow when tapped. The accessible label is
 * built from the camera's name, because the visible text is the same on each card.
 */
import { memo } from 'react'
import { marked } from '../../kernel/labels'
import { useInstance } from '../../kernel/page_context'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import { isLiveViewAvailable } from '../../models/camera/live_view_button_state'
import text from '../../theme/text.module.css'
import { LiveViewIcon } from '../../widgets/icons/assets/live_view'
import { Icon } from '../../widgets/icons/icon'
import styles from './live_view_button.module.css'
import { LiveViewFlow } from './live_view_flow'
import { liveViewFlowTexts as texts } from './live_view_flow_texts'

interface LiveViewButtonProps {
  readonly camera: AppCameraModel
  /**
   * Only passed on to the button as a data attribute; the content is the same in both layouts.
   */
  readonly layout: 'list' | 'item'
}

/** Opens a camera's live picture from its card. Cameras that can't show one have none. */
export const LiveViewButton = memo(function LiveViewButton({ camera, layout }: LiveViewButtonProps) {
  // Must stay above the early return: hooks have to run in the same order on each render, even if
  // the camera's availability changes while the card is mounted.
  const flow = useInstance(LiveViewFlow)
  if (!isLiveViewAvailable(camera)) return null
  return (
    <button
      type="button"
      className={`${styles.button} ${text.labelLarge}`}
      data-layout={layout}
      aria-label={texts.liveViewOf(camera.name)}
      onClick={() => void flow.start(camera)}
      {...marked('deviceList_live_view', { device: camera.name })}
    >
      <span className={styles.pill}>
        <Icon of={LiveViewIcon} size={20} />
        {texts.liveView}
      </span>
    </button>
  )
})
