import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { LocalCamerasUseCase } from '../../domain/devices/stored_on_phone/local_cameras_use_case'
import { FilterBloc } from '../../domain/gallery/filter_bloc'
import { GalleryBloc } from '../../domain/gallery/gallery_bloc'
import { useDependency, useOnPageOpen } from '../../kernel/page_context'
import type { PageProps } from '../../kernel/route'
import type { DependencyScope } from '../../kernel/scope'
import { deviceInfoProperties } from '../../models/camera/device_analytics'
import { unrestrictedGalleryFilter } from '../../models/gallery/filter_model'
import { useBackNavigationAnalytics } from '../../widgets/frames/use_back_navigation_analytics'
import type { CameraGalleryPageArgs } from './gallery_routes'
import { GalleryView } from './gallery_view'

/** The gallery of one camera. A tapped item opens on a page that uses the same list. */
export default function CameraGalleryPage({ argument }: PageProps<CameraGalleryPageArgs>) {
  const analytics = useDependency(AnalyticsUseCase)
  const { cameras } = useDependency(LocalCamerasUseCase)
  const { id } = argument.camera
  useOnPageOpen(() => analytics.track('Gallery_Device Filter', deviceInfoProperties(cameras.find(id))))
  useBackNavigationAnalytics('Gallery_Back')
  return <GalleryView title={argument.camera.name} isName hasBack beginsLarge={argument.startsWithLargeTiles} />
}

export function registerPageDependencies(
  scope: DependencyScope,
  { camera, filter = unrestrictedGalleryFilter, isPushed }: CameraGalleryPageArgs,
): void {
  const ofCamera = { ...unrestrictedGalleryFilter, cameras: [camera] }
  scope.bind(FilterBloc, get => {
    const filters = FilterBloc.of(() => ofCamera)(get)
    filters.applyFilter({ ...filter, cameras: [camera], groups: [] })
    return filters
  })
  const make = isPushed ? GalleryBloc.ofNotification : GalleryBloc.of
  scope.bind(GalleryBloc, get => make(ofCamera)(get).applyFilterOf(get(FilterBloc)))
}
