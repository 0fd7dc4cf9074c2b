import { LocalCamerasUseCase } from '../../domain/devices/local_cameras_use_case'
import { PhotoOrVideoRequestBloc } from '../../domain/devices/on_demand_bloc'
import { useDependency } from '../../kernel/page_context'
import { useValue } from '../../kernel/state'
import type { GalleryItemModel } from '../../models/gallery/gallery_item_model'
import text from '../../theme/text.module.css'
import { getOnDemandRequestProgress, OnDemandWidget } from '../../widgets/states/on_demand_widget'
import { currentItem, MediaDetailsBloc } from './media_details_bloc'
import type { MediaGestures } from './media_gestures'
import styles from './on_demand_progress.module.css'

/** The progress of a request for a new photo or video from the current item's camera. */
export function OnDemandProgress({ gestures }: { readonly gestures: MediaGestures }) {
  const item = useValue(useDependency(MediaDetailsBloc).place, currentItem)
  const isZoomed = useValue(gestures.isZoomed)
  const isRevealed = useValue(gestures.isInformationOpen)
  return item && !isZoomed && !isRevealed && <Progress item={item} />
}

function Progress({ item }: { readonly item: GalleryItemModel }) {
  const id = item.device?.physicalDeviceIdentifier ?? ''
  const cameras = useValue(useDependency(LocalCamerasUseCase).cameras.records)
  const moment = useValue(useDependency(PhotoOrVideoRequestBloc).requestStates).get(id)
  const step = getOnDemandRequestProgress(cameras?.find(camera => camera.id === id)?.onDemandState, moment)
  // Don't show the status "Just came in": it would seem to refer to the item on the screen. A message announces the new
  // item.
  if (!step || step.tone === 'done') return null
  return (
    <div className={`${styles.state} ${text.bodyMedium}`}>
      <OnDemandWidget step={step} />
    </div>
  )
}
