import { ListFilter, MapPinPlus, PencilRuler } from 'lucide-react'
import { CloudProvider } from '../../../cloud/cloud_provider'
import { AnalyticsUseCase } from '../../../diagnostics/analytics_use_case'
import { useFeatureFlag } from '../../../diagnostics/feature_flags/use_feature_flag'
import { commonTexts } from '../../../kernel/common_texts'
import { Feedback } from '../../../kernel/feedback'
import { createLazyComponent } from '../../../kernel/lazy_component'
import { useDependency, useRouter } from '../../../kernel/page_context'
import { useObservableValue } from '../../../kernel/state'
import { getTestIdAttributes } from '../../../kernel/test_attributes'
import type { MapController } from '../../../map_sdk/map_controller'
import { allMapObjectsFilter } from '../../../models/map_objects/map_object_categories'
import { isDeepEqual } from '../../../utils/is_deep_equal'
import { IconButton } from '../../../widgets/touch/button'
import { CameraMapBloc, canUseMapObjects } from '../camera_map_bloc'
import { hasRoomForMapObjectButtons } from '../card_height'
import { HeatMapBloc } from '../heat_map_bloc'
import controls from '../map_controls.module.css'
import { MapObjectsUseCase } from './data/map_objects_use_case'
import { MapObjectEditorBloc } from './map_object_editor_bloc'
import { mapObjectsFilterRoute } from './object_routes'
import { mapObjectTexts as texts } from './objects_texts'
import { showPlanOrCameraNeededDialog } from './show_plan_or_camera_needed_dialog'
import { useMapShapeAnalytics } from './use_map_shape_analytics'

const ToolsSheet = createLazyComponent(() => import('./drawing_tools_sheet'))

/**
 * Position of the buttons while the map rotates with the phone's compass. The ruler button is then above these
 * buttons.
 */
const belowRuler = { top: 76 }

/** Buttons to add a marker, to draw or measure, and to filter. */
export function MapObjectCreationToolbar({ map }: { readonly map: MapController }) {
  const bloc = useDependency(CameraMapBloc)
  const editor = useDependency(MapObjectEditorBloc)
  const feedback = useDependency(Feedback)
  const analytics = useDependency(AnalyticsUseCase)
  const cloud = useDependency(CloudProvider)
  const trackTool = useMapShapeAnalytics()
  const router = useRouter()
  const isFiltered = useObservableValue(
    useDependency(MapObjectsUseCase).filter,
    filter => !isDeepEqual(filter, allMapObjectsFilter),
  )
  const [hasMarkers, hasTools] = [useFeatureFlag('mapMarkers'), useFeatureFlag('mapTools')]
  const state = useObservableValue(bloc.state)
  const { mode, compass } = state
  const hasHeatMap = useObservableValue(useDependency(HeatMapBloc).state, ({ isOn }) => isOn)
  if (hasHeatMap || mode?.hidesControls || !hasRoomForMapObjectButtons(state, map.view.size)) return null
  const isTurning = compass === 'compass'
  if (!hasMarkers && (!hasTools || isTurning)) return null

  const startIfAllowed = async (start: () => void) => {
    const { cameras } = bloc.state.value
    if (!canUseMapObjects(cameras)) return showPlanOrCameraNeededDialog(cameras, { feedback, analytics })
    start()
  }
  /** Calls `start`. In demo mode, shows a message instead, because nothing can be saved. */
  const startUnlessDemo = (start: () => void) => {
    if (cloud.isDemoMode) feedback.showMessage(commonTexts.notSupportedInDemoModeError)
    else start()
  }
  const addMarker = () => {
    analytics.track('Map Marker_Create')
    void startIfAllowed(() => startUnlessDemo(() => editor.startMarker()))
  }
  const openTools = async () => {
    trackTool('Map Tools')
    const tool = await feedback.sheet(ToolsSheet, undefined)
    if (tool === 'walk') startUnlessDemo(() => editor.startWalk())
    else if (tool === 'line' || tool === 'area') startUnlessDemo(() => editor.draw(tool))
    else if (tool) editor.draw(tool)
  }
  const openFilter = async () => {
    const choice = await router.push(mapObjectsFilterRoute)
    if (choice?.kind === 'marker') editor.openMarker(choice.marker)
    else if (choice?.kind === 'tool') editor.openTool(choice.tool)
    else if (choice)
      startUnlessDemo(() => (choice.object === 'marker' ? editor.startMarker() : editor.draw(choice.object)))
  }
  return (
    <div className={`${controls.column} ${controls.top}`} style={isTurning ? belowRuler : undefined}>
      {hasMarkers && (
        <IconButton
          icon={MapPinPlus}
          aria-label={texts.addMarker}
          onClick={addMarker}
          {...getTestIdAttributes('cameraMap_add_marker_btn')}
        />
      )}
      {hasTools && !isTurning && (
        <IconButton
          icon={PencilRuler}
          aria-label={texts.tools}
          onClick={() => void startIfAllowed(() => void openTools())}
          {...getTestIdAttributes('cameraMap_tools_btn')}
        />
      )}
      {!isTurning && (
        <IconButton
          icon={ListFilter}
          aria-label={texts.filter}
          data-on={isFiltered}
          onClick={() => void startIfAllowed(() => void openFilter())}
          {...getTestIdAttributes('cameraMap_filter_btn')}
        />
      )}
    </div>
  )
}
