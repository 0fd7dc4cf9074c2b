import { ChevronDown, Plus } from 'lucide-react'
import { useEffect, useState } from 'react'
import { Feedback } from '../../../kernel/feedback'
import { useDependency } from '../../../kernel/page_context'
import { useObservableValue } from '../../../kernel/state'
import { getTestIdAttributes } from '../../../kernel/test_attributes'
import { DrawingFactory } from '../../../map_sdk/drawing/user_drawing_gestures'
import {
  type DrawingManager,
  type DrawingOptions,
  getDrawnAndPreviewedPoints,
} from '../../../map_sdk/drawing/user_drawing_manager'
import type { MapController } from '../../../map_sdk/map_controller'
import type { LocationCoordinates } from '../../../models/location_coordinates'
import { measurementUnit } from '../../../storage/display_preferences'
import { useStoredPreference } from '../../../storage/preference_store'
import screenReader from '../../../theme/screen_reader_only.module.css'
import { ConfirmationDialog } from '../../../widgets/frames/confirmation_dialog'
import { Menu, MenuItem } from '../../../widgets/frames/menu'
import { Icon } from '../../../widgets/icons/icon'
import { Button } from '../../../widgets/touch/button'
import { MapObjectEditingControls } from './map_object_editing_controls'
import styles from './map_object_editing_controls.module.css'
import { MapObjectEditorBloc } from './map_object_editor_bloc'
import type { MapDrawingType } from './map_shape_form_bloc'
import {
  type DistanceUnit,
  formatAreaInAcres,
  formatDistance,
  formatLengthInMetersOrYards,
  getSelectableDistanceUnits,
} from './map_shape_sizes'
import { mapShapeTexts as texts } from './map_shape_texts'
import { useMapShapeAnalytics } from './use_map_shape_analytics'

const drawingLook: DrawingOptions = { lineColor: '#f00', lineWidth: 4, fillColor: 'rgb(255 0 0 / 50%)' }
const measuringLook: DrawingOptions = {
  lineColor: '#0f0',
  lineWidth: 4,
  lineType: 'dashed',
  fillColor: 'rgb(0 255 0 / 30%)',
}
const dotAt = ({ lat, lon }: LocationCoordinates, { lineColor = '' }: DrawingOptions) => ({
  lat,
  lon,
  pointColor: lineColor,
  size: 10,
})

/** Padding around a restored drawing. */
const paddingPx = 72
const maxZoom = 15

/**
 * Moves the map to a restored drawing if none of its points is on the screen. This happens after a restart of the app,
 * since the map then opens at another place.
 */
function bringIntoView({ view }: MapController, points: readonly LocationCoordinates[]): void {
  const { width, height } = view.size
  const isOnScreen = (point: LocationCoordinates) => {
    const { x, y } = view.screenPointOf(point)
    return x >= 0 && x <= width && y >= 0 && y <= height
  }
  if (points.length === 0 || points.some(isOnScreen)) return
  const around = view.moveToShow(points, paddingPx)
  view.moveCamera({ ...around, zoom: Math.min(around.zoom ?? maxZoom, maxZoom) })
}

interface MapDrawingControlsProps {
  readonly map: MapController
  readonly drawing: MapDrawingType
}

const isArea = (drawing: MapDrawingType): boolean => drawing === 'area' || drawing === 'measuredArea'
const isMeasuring = (drawing: MapDrawingType): boolean => drawing === 'distance' || drawing === 'measuredArea'

/**
 * Lets the user draw or measure a line or an area. A button adds a point in the middle of the map, where no finger
 * hides the place. A tap on the map also adds a point.
 */
export function MapDrawingControls({ map, drawing }: MapDrawingControlsProps) {
  const editor = useDependency(MapObjectEditorBloc)
  const [manager, setManager] = useState<DrawingManager>()
  useEffect(() => {
    const factory = map.getFeature(DrawingFactory)
    if (!factory) return
    const look = isMeasuring(drawing) ? measuringLook : drawingLook
    const started = isArea(drawing) ? factory.startDrawing('polygon', look) : factory.startDrawing('polyline', look)
    const { points, isClosed } = editor.drawingPoints.value
    bringIntoView(map, points)
    for (const point of points) started.addPoint(dotAt(point, look))
    if (isClosed) started.close()
    const cameraSubscription = map.view.cameraState.subscribe(({ center }) => started.previewTo(center))
    // Keeps the drawing in the bloc. Otherwise, it would be lost when the user opens another tab, which closes the map
    // page.
    const stateSubscription = started.state.subscribe(state => editor.updateDrawing(state))
    setManager(started)
    return () => {
      cameraSubscription.unsubscribe()
      stateSubscription.unsubscribe()
      started.cancel()
    }
  }, [map, editor, drawing])
  return manager && <DrawingControls map={map} drawing={drawing} manager={manager} />
}

function DrawingControls({ map, drawing, manager }: MapDrawingControlsProps & { readonly manager: DrawingManager }) {
  const editor = useDependency(MapObjectEditorBloc)
  const feedback = useDependency(Feedback)
  const trackTool = useMapShapeAnalytics()
  const state = useObservableValue(manager.state)
  const kind = isArea(drawing) ? 'area' : 'line'
  const track = (step: string) => {
    const { area, length } = manager.measures
    trackTool(`Map Tools_Create Line_${step}`, kind === 'area' ? { area } : { length })
  }

  const add = () => {
    track('add')
    manager.addCenterPoint(dotAt(map.view.cameraState.value.center, state.options))
  }
  const undo = () => {
    track('undo')
    manager.undo()
  }
  const stop = async () => {
    if (!isMeasuring(drawing)) track('cancel')
    if (state.points.length > 0) {
      const question = isMeasuring(drawing)
        ? texts.stopMeasuring
        : { title: texts.discardDrawingTitle, message: texts.discardDrawingText, action: texts.discard }
      if (!(await feedback.dialog(ConfirmationDialog, { ...question, tone: 'danger' }))) return
    }
    editor.close()
  }
  const finish = () => {
    feedback.clearMessage()
    if (isMeasuring(drawing)) return editor.close()
    const points = getDrawnAndPreviewedPoints(state).map(({ lat, lon }) => ({ lat, lon }))
    const showError = (text: string) => feedback.showMessage(text, { type: 'error', staticText: true })
    if (points.length < (kind === 'area' ? 3 : 2)) return showError(texts.tooFewPoints[kind])
    if (manager.measures.isSelfCrossing) return showError(texts.crossing)
    if (kind === 'line') track('save')
    editor.finishDrawing({ shape: [kind === 'area' ? [...points, ...points.slice(0, 1)] : points], drawing: kind })
  }
  return (
    <MapObjectEditingControls
      tip={
        getDrawnAndPreviewedPoints(state).length > (kind === 'area' ? 2 : 1) ? (
          <Measured manager={manager} drawing={drawing} />
        ) : (
          texts.tip
        )
      }
      stop={texts.stopDrawing}
      onStop={() => void stop()}
    >
      <span className={styles.side}>
        <Button disabled={state.points.length === 0} onClick={undo}>
          {texts.undo}
        </Button>
      </span>
      <button
        type="button"
        className={styles.add}
        onClick={add}
        {...getTestIdAttributes('map_add_point', { label: texts.addPoint })}
      >
        <Icon of={Plus} size={32} />
      </button>
      <span className={styles.side}>
        <Button onClick={finish} {...getTestIdAttributes('map_drawing_done')}>
          {isMeasuring(drawing) ? texts.done : texts.save}
        </Button>
      </span>
    </MapObjectEditingControls>
  )
}

/** Screen readers announce the size of a drawing when it hasn't changed for this long. */
const announceAfterMs = 1000

function useSettledValue(value: string, delayMs: number): string {
  const [settled, setSettled] = useState(value)
  useEffect(() => {
    const timer = setTimeout(() => setSettled(value), delayMs)
    return () => clearTimeout(timer)
  }, [value, delayMs])
  return settled
}

/**
 * The length or size of the drawing, measured as if the middle of the map was already the next point. It changes in
 * every frame while the map moves, but is only announced at the end.
 */
function Measured({ manager, drawing }: { readonly manager: DrawingManager; readonly drawing: MapDrawingType }) {
  const [system] = useStoredPreference(measurementUnit)
  const [unit, setUnit] = useState<DistanceUnit>(getSelectableDistanceUnits(system)[0] ?? 'yards')
  const { length, area } = manager.measures
  const lengthText = drawing === 'line' ? formatLengthInMetersOrYards(length, system) : formatDistance(length, unit)
  const value = isArea(drawing) ? `${texts.area}: ${formatAreaInAcres(area)}` : `${texts.length}: ${lengthText}`
  const announcedValue = useSettledValue(value, announceAfterMs)
  if (drawing !== 'distance') {
    return (
      <>
        <span aria-hidden="true">{value}</span>
        <span className={screenReader.only}>{announcedValue}</span>
      </>
    )
  }
  return (
    <Menu
      button={
        <Button icon={ChevronDown} aria-label={texts.chooseUnit(announcedValue)}>
          <span aria-hidden="true">{value}</span>
        </Button>
      }
    >
      {getSelectableDistanceUnits(system).map(each => (
        <MenuItem key={each} label={texts.units[each]} isChosen={each === unit} onChoose={() => setUnit(each)} />
      ))}
    </Menu>
  )
}
