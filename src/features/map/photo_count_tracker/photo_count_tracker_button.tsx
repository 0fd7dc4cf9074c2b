import { useRouter } from '../../../kernel/page_context'
import { getTestIdAttributes } from '../../../kernel/test_attributes'
import { Tracker } from '../../../widgets/icons/assets/tracker'
import { IconButton } from '../../../widgets/touch/button'
import { photoCountTrackerRoute } from '../../photo_count_tracker/photo_count_tracker_routes'
import { mapTexts as texts } from '../map_texts'

/** Opens the charts that show how many photos the cameras took and when. */
export function PhotoCountTrackerButton() {
  const router = useRouter()
  return (
    <IconButton
      icon={Tracker}
      aria-label={texts.photoTracker}
      onClick={() => void router.push(photoCountTrackerRoute)}
      {...getTestIdAttributes('cameraMap_tracker_btn')}
    />
  )
}
