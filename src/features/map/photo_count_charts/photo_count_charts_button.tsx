import { useRouter } from '../../../kernel/page_context'
import { getTestIdAttributes } from '../../../kernel/test_attributes'
import { Tracker } from '../../../widgets/icons/assets/tracker'
import { IconButton } from '../../../widgets/touch/button'
import { photoCountChartsRoute } from '../../photo_count_charts/photo_count_charts_routes'
import { mapTexts as texts } from '../map_texts'

/** Opens the charts that show how many photos the cameras took and when. */
export function PhotoCountChartsButton() {
  const router = useRouter()
  return (
    <IconButton
      icon={Tracker}
      aria-label={texts.photoTracker}
      onClick={() => void router.push(photoCountChartsRoute)}
      {...getTestIdAttributes('cameraMap_tracker_btn')}
    />
  )
}
