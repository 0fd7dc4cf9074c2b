import { PhotoOrVideoRequestBloc } from '../../domain/devices/photo_or_video_requests/photo_or_video_request_bloc'
import { LocalCamerasUseCase } from '../../domain/devices/stored_on_phone/local_cameras_use_case'
import { getMinutesSince1970 } from '../../kernel/clock'
import { useDependency } from '../../kernel/page_context'
import { useObservableValue } from '../../kernel/state'
import { useTimeDependentValue } from '../../kernel/use_time_dependent_value'
import type { GalleryItemModel } from '../../models/gallery/gallery_item_model'
import text from '../../theme/text.module.css'
import {
  getPhotoOrVideoRequestStatusLabel,
  OnDemandWidget,
} from '../../widgets/photo_or_video_requests/on_demand_widget'
import { currentItem, MediaDetailsBloc } from './media_details_bloc'
import type { MediaGestures } from './media_gestures'
import styles from './photo_or_video_request_progress.module.css'

/** The progress of a request for a new photo or video from the current item's camera. */
export function PhotoOrVideoRequestProgress({ gestures }: { readonly gestures: MediaGestures }) {
  const item = useObservableValue(useDependency(MediaDetailsBloc).place, currentItem)
  const isZoomed = useObservableValue(gestures.isZoomed)
  const isRevealed = useObservableValue(gestures.isInformationOpen)
  return item && !isZoomed && !isRevealed && <Progress item={item} />
}

function Progress({ item }: { readonly item: GalleryItemModel }) {
  const id = item.device?.physicalDeviceIdentifier ?? ''
  const { records } = useDependency(LocalCamerasUseCase).cameras
  const camera = useObservableValue(records, cameras => cameras?.find(each => each.id === id))
  const localState = useObservableValue(useDependency(PhotoOrVideoRequestBloc).requestStates).get(id)
  useTimeDependentValue(getMinutesSince1970)
  const status = camera && getPhotoOrVideoRequestStatusLabel(camera, localState)
  // Don't show the status "Just came in": it would seem to refer to the item on the screen. A message announces the new
  // item.
  if (!status || status.tone === 'done') return null
  return (
    <div className={`${styles.state} ${text.bodyMedium}`}>
      <OnDemandWidget step={status} />
    </div>
  )
}
