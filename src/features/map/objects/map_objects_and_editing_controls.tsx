/*
 * Draws the user's map objects and renders the controls that fit what the user is doing with them.
 * The drawing is tied to an effect of the outer component, so it stays on the map while the
 * controls are hidden. The same editor bloc is given to the drawing code and read by
 * `EditorControls`, which turns the kind of its state into one sheet, form or set of controls.
 * That kind also decides which form code is fetched ahead of time.
 */
import { useEffect } from 'react'
import { useServerDataUpdates } from '../../../cloud/use_server_data'
import { AnalyticsUseCase } from '../../../diagnostics/analytics_use_case'
import type { AppFailure } from '../../../kernel/failure'
import { Feedback } from '../../../kernel/feedback'
import { createLazyComponent } from '../../../kernel/lazy_component'
import { useDependency } from '../../../kernel/page_context'
import { useObservableValue } from '../../../kernel/state'
import type { MapController } from '../../../map_sdk/map_controller'
import { CameraMapBloc } from '../camera_map_bloc'
import { HeatMapBloc } from '../heat_map_bloc'
import { CopiedMapObjectPlacingControls } from './copied_map_object_placing_controls'
import { MapObjectsUseCase } from './data/map_objects_use_case'
import { drawMapObjects } from './draw_map_objects'
import { MapDrawingControls } from './map_drawing_controls'
import { MapObjectCreationToolbar } from './map_object_creation_toolbar'
import { MapObjectEditorBloc, type MapObjectEditorState } from './map_object_editor_bloc'
import { MapShapeSheet } from './map_shape_sheet'
import { trackMarkerAnalyticsEvent, trackMarkerPlaced } from './marker_events'
import { MarkerMovingControls, MarkerPlacingControls } from './marker_placing'
import { MarkerSheet } from './marker_sheet'
import { mapObjectTexts as texts } from './objects_texts'
import { PathRecordingControls } from './path_recording_controls'
import { ScreenReaderMapObjectList } from './screen_reader_map_object_list'
import { useMapShapeAnalytics } from './use_map_shape_analytics'

/**
 * Each import is a named function because it's used twice: by the lazy component and by the
 * preloading in `EditorControls`. Repeated imports of a module share one loaded copy, so a form
 * that was preloaded doesn't have to be fetched again.
 */
const loadMarkerForm = () => import('./marker_form_sheet')
const loadToolForm = () => import('./map_shape_form_sheet')
const MarkerFormSheet = createLazyComponent(loadMarkerForm)
const ToolFormSheet = createLazyComponent(loadToolForm)

interface MapObjectsAndEditingControlsProps {
  readonly map: MapController
}

/** The user's markers, lines and areas on the map, with the controls and sheets to view, create and edit them. */
export function MapObjectsAndEditingControls({ map }: MapObjectsAndEditingControlsProps) {
  const editor = useDependency(MapObjectEditorBloc)
  const objects = useDependency(MapObjectsUseCase)
  const bloc = useDependency(CameraMapBloc)
  const heatMap = useDependency(HeatMapBloc)
  const feedback = useDependency(Feedback)
  const analytics = useDependency(AnalyticsUseCase)
  const trackTool = useMapShapeAnalytics()
  // A change of any dependency disposes of the whole drawing and creates it anew. The callbacks
  // passed here connect the drawing to analytics, so the drawing code doesn't need to know the
  // analytics classes.
  useEffect(() => {
    const disposables = drawMapObjects(map, {
      editor,
      objects,
      bloc,
      heatMap,
      onPlaced: form => trackMarkerPlaced(analytics, form),
      onMarkerOpened: marker => trackMarkerAnalyticsEvent(analytics, 'Map Marker_View', marker),
      onLineOpened: line => trackTool('Map Tools_View Line', line),
    })
    const showFailure = (failure: AppFailure) => {
      // Without a connection, the map shows the objects that are stored on the phone. The user only sees an error if
      // those objects don't match the filter.
      if (!failure.isConnectionFailure || !objects.matchesFilter) feedback.showFailure(failure, texts.objectsFailed)
    }
    // Joins the subscription to the disposables of the drawing, so one `dispose` ends both, and
    // failures aren't reported after unmounting.
    disposables.add(objects.failed.subscribe(showFailure))
    return () => disposables.dispose()
  }, [map, editor, objects, bloc, heatMap, feedback, analytics, trackTool])
  useServerDataUpdates(objects.request)
  // An open device card covers the controls and sheets for map objects, so they aren't rendered.
  const isCovered = useObservableValue(bloc.state, ({ selectedId }) => selectedId !== undefined)
  // Covering unmounts the controls, which loses their local component state. The editor's state is
  // kept in its bloc, so the matching controls come back when the device card closes.
  return (
    !isCovered && (
      <>
        <ScreenReaderMapObjectList map={map} />
        <MapObjectCreationToolbar map={map} />
        <EditorControls map={map} />
      </>
    )
  )
}

function EditorControls({ map }: MapObjectsAndEditingControlsProps) {
  const state: MapObjectEditorState = useObservableValue(useDependency(MapObjectEditorBloc).state)
  const { kind } = state
  // Depends on the kind alone, so other changes of the state, such as a different marker being
  // opened, don't run it again. For example, "placing" fetches the marker form, which "markerForm"
  // then needs. Kinds that aren't listed give undefined, and the optional call skips them.
  useEffect(() => {
    // Preloads the code of the form that will open next. If that fails, the code is loaded when the form opens.
    const preload = {
      marker: loadMarkerForm,
      placing: loadMarkerForm,
      tool: loadToolForm,
      drawing: loadToolForm,
      walking: loadToolForm,
    }[kind as string]
    // Without this handler, a failed preload would surface as an unhandled promise rejection.
    preload?.().catch(() => {})
  }, [kind])
  switch (state.kind) {
    case 'marker':
      // The key remounts the sheet when another object is opened, so local state of the previous
      // one can't carry over.
      return <MarkerSheet key={state.object.markerId} opened={state} />
    case 'tool':
      return <MapShapeSheet key={state.object.markerId} opened={state} />
    case 'placing':
      return <MarkerPlacingControls />
    case 'markerForm':
      // While the marker is being moved, its form isn't mounted. The form is taken from the
      // editor's state, so it doesn't depend on the sheet staying open.
      return state.isMoving ? <MarkerMovingControls /> : <MarkerFormSheet form={state.form} />
    case 'drawing':
      // Keyed by what is being drawn, so switching to another drawing starts with fresh controls.
      return <MapDrawingControls key={state.drawing} map={map} drawing={state.drawing} />
    case 'walking':
      return <PathRecordingControls />
    case 'toolForm':
      return <ToolFormSheet form={state.form} />
    case 'copying':
      return <CopiedMapObjectPlacingControls map={map} of={state.of} />
    // The remaining kinds need no controls of their own.
    default:
      return null
  }
}
