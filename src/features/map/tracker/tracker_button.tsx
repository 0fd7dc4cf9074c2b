import { useRouter } from '../../../kernel/page_context'
import { testAttributes } from '../../../kernel/test_attributes'
import { Tracker } from '../../../widgets/icons/assets/tracker'
import { IconButton } from '../../../widgets/touch/button'
import { trackerRoute } from '../../trackers/trackers_routes'
import { mapTexts as texts } from '../map_texts'

/** Opens the photo tracker, which shows how many photos the cameras took and when. */
export function TrackerButton() {
  const router = useRouter()
  return (
    <IconButton
      icon={Tracker}
      aria-label={texts.photoTracker}
      onClick={() => void router.push(trackerRoute)}
      {...testAttributes('cameraMap_tracker_btn')}
    />
  )
}
