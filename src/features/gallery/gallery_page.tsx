import { useEffect } from 'react'
import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { LocalCamerasUseCase } from '../../domain/devices/stored_on_phone/local_cameras_use_case'
import { FilterBloc } from '../../domain/gallery/filter_bloc'
import { useDependency, useOnPageOpen } from '../../kernel/page_context'
import type { PageProps } from '../../kernel/route'
import { deviceInfoProperties } from '../../models/camera/device_analytics'
import { LaunchScreenController } from '../../platform/launch_screen_controller'
import type { GalleryPageArgs } from './gallery_routes'
import { galleryTexts } from './gallery_texts'
import { GalleryView } from './gallery_view'

/** The gallery tab. Its list exists independently of the page, so the user returns to the same state. */
export default function GalleryPage({ argument }: PageProps<GalleryPageArgs | undefined>) {
  const analytics = useDependency(AnalyticsUseCase)
  const filters = useDependency(FilterBloc)
  const { cameras } = useDependency(LocalCamerasUseCase)
  useEffect(() => LaunchScreenController.release(), [])
  // Send an analytics event if a link has opened the gallery for one camera. `GalleryView` has already set the filter
  // to this camera.
  useOnPageOpen(() => {
    const [camera] = filters.appliedFilter.value.filter.cameras
    if (camera) analytics.track('Gallery_Device Filter', deviceInfoProperties(cameras.find(camera.id)))
  })
  return <GalleryView title={galleryTexts.gallery} hasBack={false} camera={argument?.camera} />
}
