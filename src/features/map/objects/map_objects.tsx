import { useEffect } from 'react'
import { AnalyticsUseCase } from '../../../diagnostics/analytics_use_case'
import type { AppFailure } from '../../../kernel/failure'
import { Feedback } from '../../../kernel/feedback'
import { lazyComponent } from '../../../kernel/lazy_component'
import { useInstance } from '../../../kernel/page_context'
import { useValue } from '../../../kernel/state'
import { useOnVisible } from '../../../kernel/use_on_visible'
import type { MapController } from '../../../map_sdk/map_controller'
import { useRetryWhenOnline } from '../../../widgets/states/use_retry_when_online'
import { CameraMapBloc } from '../camera_map_bloc'
import { HeatMapBloc } from '../heat_map_bloc'
import { AccessibleMapObjects } from './accessible_map_objects'
import { CopyPlacing } from './copy_placing'
import { MapObjectsUseCase } from './data/map_objects_use_case'
import { drawObjects } from './draw_objects'
import { Drawing } from './drawing'
import { type MapWork, MapWorkBloc } from './map_work_bloc'
import { trackMarkerEvent, trackMarkerPlaced } from './marker_events'
import { MarkerMovingControls, MarkerPlacingControls } from './marker_placing'
import { MarkerSheet } from './marker_sheet'
import { ObjectButtons } from './object_buttons'
import { objectsTexts as texts } from './objects_texts'
import { PathRecordingControls } from './path_recording_controls'
import { ToolSheet } from './tool_sheet'
import { useTrackTool } from './use_track_tool'

const loadMarkerForm = () => import('./marker_form_sheet')
const loadToolForm = () => import('./tool_form_sheet')
const MarkerFormSheet = lazyComponent(loadMarkerForm)
const ToolFormSheet = lazyComponent(loadToolForm)

interface MapProps {
  readonly map: MapController
}

/** The user's markers, lines and areas on the map, with the controls and sheets to view, create and edit them. */
export function MapObjectsView({ map }: MapProps) {
  const work = useInstance(MapWorkBloc)
  const objects = useInstance(MapObjectsUseCase)
  const bloc = useInstance(CameraMapBloc)
  const heatMap = useInstance(HeatMapBloc)
  const feedback = useInstance(Feedback)
  const analytics = useInstance(AnalyticsUseCase)
  const trackTool = useTrackTool()
  useEffect(() => {
    const disposables = drawObjects(map, {
      work,
      objects,
      bloc,
      heatMap,
      onPlaced: form => trackMarkerPlaced(analytics, form),
      onMarkerOpened: marker => trackMarkerEvent(analytics, 'Map Marker_View', marker),
      onLineOpened: line => trackTool('Map Tools_View Line', line),
    })
    const showFailure = (failure: AppFailure) => {
      // Without a connection, the map shows the objects that are stored on the phone. The user only sees an error if
      // those objects don't match the filter.
      if (!failure.isConnectionFailure || !objects.matchesFilter) feedback.showFailure(failure, texts.objectsFailed)
    }
    disposables.add(objects.failed.subscribe(showFailure))
    objects.refreshIfStale()
    return () => disposables.dispose()
  }, [map, work, objects, bloc, heatMap, feedback, analytics, trackTool])
  useRetryWhenOnline(() => objects.refreshIfStale())
  // Reloads the objects when the user returns to the map, since another phone may have changed them.
  useOnVisible(() => objects.refreshIfStale())
  // An open device card covers the controls and sheets for map objects, so they aren't rendered.
  const isCovered = useValue(bloc.state, ({ selectedId }) => selectedId !== undefined)
  return (
    !isCovered && (
      <>
        <AccessibleMapObjects map={map} />
        <ObjectButtons map={map} />
        <CurrentWork map={map} />
      </>
    )
  )
}

function CurrentWork({ map }: MapProps) {
  const work: MapWork = useValue(useInstance(MapWorkBloc).work)
  const { kind } = work
  useEffect(() => {
    // Preloads the code of the form that will open next. If that fails, the code is loaded when the form opens.
    const preload = {
      marker: loadMarkerForm,
      placing: loadMarkerForm,
      tool: loadToolForm,
      drawing: loadToolForm,
      walking: loadToolForm,
    }[kind as string]
    preload?.().catch(() => {})
  }, [kind])
  switch (work.kind) {
    case 'marker':
      return <MarkerSheet key={work.object.markerId} opened={work} />
    case 'tool':
      return <ToolSheet key={work.object.markerId} opened={work} />
    case 'placing':
      return <MarkerPlacingControls />
    case 'markerForm':
      return work.isMoving ? <MarkerMovingControls /> : <MarkerFormSheet form={work.form} />
    case 'drawing':
      return <Drawing key={work.drawing} map={map} drawing={work.drawing} />
    case 'walking':
      return <PathRecordingControls />
    case 'toolForm':
      return <ToolFormSheet form={work.form} />
    case 'copying':
      return <CopyPlacing map={map} of={work.of} />
    default:
      return null
  }
}
