import { useEffect } from 'react'
import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { CamerasBloc } from '../../domain/devices/cameras_bloc'
import { LocalCamerasUseCase } from '../../domain/devices/stored_on_phone/local_cameras_use_case'
import { useClosePageWithDevice } from '../../domain/devices/use_device'
import { FilterBloc } from '../../domain/gallery/filter_bloc'
import { GalleryBloc } from '../../domain/gallery/gallery_bloc'
import { useDependency, useOnPageOpen } from '../../kernel/page_context'
import type { PageProps } from '../../kernel/route'
import type { DependencyScope } from '../../kernel/scope'
import { useObservableValue } from '../../kernel/state'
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
  useClosePageWithDevice(argument.camera)
  const devices = useDependency(CamerasBloc)
  const isEmpty = useObservableValue(useDependency(GalleryBloc).total) === 0
  useEffect(() => {
    // There may be no photos because the camera was removed or isn't shared anymore. The page closes then.
    if (isEmpty) void devices.refreshItem(id)
  }, [isEmpty, devices, id])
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
