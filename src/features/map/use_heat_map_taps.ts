import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { type DisposableResource, DisposableResources } from '../../kernel/disposables'
import { Feedback } from '../../kernel/feedback'
import { createLazyComponent } from '../../kernel/lazy_component'
import { useDependency, useRouter } from '../../kernel/page_context'
import { countCameraPhotosOnHeatMap, HeatMapFactory } from '../../map_sdk/drawing/heat_map_factory'
import type { MapController } from '../../map_sdk/map_controller'
import { forHeatMap } from '../../models/gallery/heat_map_and_chart_filters'
import { cameraGalleryRoute } from '../gallery/gallery_routes'
import { photoCountTrackerRoute } from '../photo_count_tracker/photo_count_tracker_routes'
import { CameraMapBloc, isDeviceLocationSet } from './camera_map_bloc'
import { getHeatMapSheetHeightPx } from './card_height'
import { HeatMapBloc } from './heat_map_bloc'
import type { HeatMapDataModel } from './heat_map_data'
import { mapBoundsPaddingPx, maxAutoZoom, removeMapBottomPadding } from './map_and_page_state_synchronizer'

const metersPerFoot = 0.3048
const sheetReason = 'heat map sheet'
const HeatMapSheet = createLazyComponent(() => import('./heat_map_point_cameras_sheet'))

/**
 * Returns a function that handles taps on the heat map: the map moves to the tapped cameras, and a sheet lists them.
 * The map also moves to cameras that were chosen in the filter. For a single chosen camera, the sheet opens, too.
 */
export function useHeatMapTaps(): (map: MapController) => DisposableResource {
  const feedback = useDependency(Feedback)
  const analytics = useDependency(AnalyticsUseCase)
  const bloc = useDependency(HeatMapBloc)
  const { state } = useDependency(CameraMapBloc)
  const router = useRouter()
  return map => {
    const heatMap = map.getFeature(HeatMapFactory)
    if (!heatMap) return () => {}
    const { view } = map
    const moveToCameras = (cameras: readonly HeatMapDataModel[]) => {
      const [busiest, ...others] = cameras
      if (!busiest) return
      heatMap.select(others.length === 0 ? busiest.id : undefined)
      const overview = view.moveToShow(cameras, mapBoundsPaddingPx, getHeatMapSheetHeightPx())
      // Limits the zoom, so that the full detection range of the cameras is visible.
      const widthM = Math.max(...cameras.map(({ radius }) => radius)) * metersPerFoot * 3
      const zoom = Math.min(overview.zoom ?? maxAutoZoom, view.zoomForWidth(widthM, busiest.lat), maxAutoZoom)
      view.moveTemporarily(sheetReason, { ...overview, zoom })
    }
    heatMap.onHeatMapTap = tapped => {
      const ids = new Set(tapped.map(({ id }) => id))
      const cameras = (bloc.state.value.data ?? [])
        .filter(({ id }) => ids.has(id))
        .sort((one, other) => countCameraPhotosOnHeatMap(other) - countCameraPhotosOnHeatMap(one))
      const [first, ...others] = cameras
      if (!first) return
      const properties = { 'Camera Type': first.typeName, 'Camera Model': first.modelName }
      if (others.length > 0) analytics.track('Heat Map_Camera Group_Detail')
      else analytics.track('Heat Map_Camera Detail', properties)
      void showSheet(cameras)
    }
    const showSheet = async (cameras: readonly HeatMapDataModel[]) => {
      moveToCameras(cameras)
      const shown = modelsOf(cameras)
      const isOneModel = shown.length === 1
      analytics.track(isOneModel ? 'Heat Map_Camera_Detail' : 'Heat Map_Camera Group_Detail', {
        'Camera Model': shown.join(', '),
      })
      const chosen = await feedback.sheet(HeatMapSheet, { cameras, onShown: moveToCameras })
      heatMap.select(undefined)
      if (!view.moveBack(sheetReason, { bottomPadding: 0 })) removeMapBottomPadding(view)
      const chosenCameras = chosen?.cameras.map(({ id, name }) => ({ id, name, isForeign: false })) ?? []
      const [camera] = chosenCameras
      if (!chosen || !camera) return
      const filter = forHeatMap(bloc.filters.appliedFilter.value.filter)
      if (chosen.to === 'photos') return void router.push(cameraGalleryRoute, { camera, filter })
      const of = chosenCameras.length > 1 ? 'group' : 'camera'
      const models = modelsOf(chosen.cameras)
      if (models.length === 1) analytics.track('Heat Map_Camera_Detail_Photo Tracker')
      else analytics.track('Heat Map_Camera Group_Detail_Photo Tracker', { 'Camera Model': models.join(', ') })
      void router.push(photoCountTrackerRoute, {
        of,
        filter: { ...filter, cameras: chosenCameras, groups: [], tags: [] },
      })
    }
    const isMapIdle = () => {
      const { selectedId, mode } = state.value
      return feedback.overlays.value.length === 0 && selectedId === undefined && mode === undefined
    }
    const disposables = new DisposableResources()
    disposables.add(
      bloc.state.subscribe(() => {
        const cameras = bloc.takeNewSelection()
        // Doesn't interrupt a user who has opened something else meanwhile.
        if (!isMapIdle()) return
        const places = cameras.filter(isDeviceLocationSet)
        if (cameras.length === 1) void showSheet(cameras)
        else if (places.length > 0) view.fitToPoints(places, mapBoundsPaddingPx)
      }),
    )
    disposables.add(
      bloc.failure.subscribe(failure => {
        if (failure === undefined) return
        feedback.showMessage(failure, { type: 'error' })
        bloc.clearFailure()
      }),
    )
    return disposables
  }
}

const modelsOf = (cameras: readonly HeatMapDataModel[]) => [...new Set(cameras.map(({ modelName }) => modelName))]
