import { useRouter } from '../../../kernel/page_context'
import { getTestIdAttributes } from '../../../kernel/test_attributes'
import { Tracker } from '../../../widgets/icons/assets/tracker'
import { IconButton } from '../../../widgets/touch/button'
import { photoTrackerRoute } from '../../photo_tracker_charts/photo_tracker_charts_routes'
import { mapTexts as texts } from '../map_texts'

/** Opens the photo tracker, which shows how many photos the cameras took and when. */
export function PhotoTrackerButton() {
  const router = useRouter()
  return (
    <IconButton
      icon={Tracker}
      aria-label={texts.photoTracker}
      onClick={() => void router.push(photoTrackerRoute)}
      {...getTestIdAttributes('cameraMap_tracker_btn')}
    />
  )
}
