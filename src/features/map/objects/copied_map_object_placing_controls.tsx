import { useEffect } from 'react'
import { useDependency } from '../../../kernel/page_context'
import { useObservableValue } from '../../../kernel/state'
import type { MapController } from '../../../map_sdk/map_controller'
import { isSameAs, type LocationCoordinates } from '../../../models/location_coordinates'
import { convertArgbToCssColor } from '../../../models/map_objects/argb_color'
import {
  getMapShapeCenter,
  getMapShapeColors,
  getMapShapeKind,
  type MapShape,
} from '../../../models/map_objects/map_shape'
import { getMarkerCoordinates } from '../../../models/map_objects/marker_model'
import { parseMarkerKind } from '../../../models/map_objects/marker_types'
import { Button } from '../../../widgets/touch/button'
import { MapObjectEditingControls } from './map_object_editing_controls'
import styles from './map_object_editing_controls.module.css'
import { MapObjectEditorBloc, type ReceivedSharedMapObject } from './map_object_editor_bloc'
import { MarkerMapPinIcon } from './marker_icons'
import { mapObjectTexts } from './objects_texts'
import { receivedMapObjectTexts as texts } from './received_map_object_texts'

interface CopiedMapObjectPlacingControlsProps {
  readonly map: MapController
  readonly of: ReceivedSharedMapObject
}

const placeOf = ({ marker, tool }: ReceivedSharedMapObject): LocationCoordinates =>
  marker ? getMarkerCoordinates(marker) : getMapShapeCenter(tool.shape)

/**
 * Lets the user choose where to put a copy of another user's marker, line or area. The copy stays in the middle of the
 * screen while the user moves the map.
 */
export function CopiedMapObjectPlacingControls({ map, of }: CopiedMapObjectPlacingControlsProps) {
  const editor = useDependency(MapObjectEditorBloc)
  const { center } = useObservableValue(map.view.cameraState)
  const originalPlace = placeOf(of)
  const hasMoved = !isSameAs(center, originalPlace, 5)
  useEffect(() => map.view.moveCamera({ point: placeOf(of) }), [map, of])

  const place = () => {
    const { ownerId, marker, tool } = of
    if (marker) editor.openShared({ ownerId, marker: { ...marker, latitude: center.lat, longitude: center.lon } })
    else editor.openShared({ ownerId, tool: { ...tool, shape: translateShape(tool, originalPlace, center) } })
  }
  return (
    <>
      {of.marker ? (
        <span className={styles.pin}>
          <MarkerMapPinIcon {...of.marker} subtype={parseMarkerKind(of.marker.category).subtype} />
        </span>
      ) : (
        <Outline map={map} tool={{ ...of.tool, shape: translateShape(of.tool, originalPlace, center) }} />
      )}
      <MapObjectEditingControls
        tip={texts.carryTip}
        stop={mapObjectTexts.stopPlacing}
        onStop={() => editor.openShared(of)}
      >
        <Button look="filled" disabled={!hasMoved} onClick={place}>
          {texts.placeHere}
        </Button>
      </MapObjectEditingControls>
    </>
  )
}

const translateShape = ({ shape }: MapShape, from: LocationCoordinates, to: LocationCoordinates) =>
  shape.map(ring => ring.map(({ lat, lon }) => ({ lat: lat + to.lat - from.lat, lon: lon + to.lon - from.lon })))

/**
 * Shows the copied line or area in the middle of the screen while the map moves. For this, it's an element above the
 * map instead of an object at fixed coordinates.
 */
function Outline({ map, tool }: { readonly map: MapController; readonly tool: MapShape }) {
  const points = (tool.shape[0] ?? []).map(point => {
    const { x, y } = map.view.screenPointOf(point)
    return `${x},${y}`
  })
  const { color, fillColor } = getMapShapeColors(tool)
  const look = { stroke: convertArgbToCssColor(color), strokeWidth: 4, points: points.join(' ') }
  return (
    <svg className={styles.shape} aria-hidden="true">
      {getMapShapeKind(tool) === 'area' ? (
        <polygon {...look} fill={convertArgbToCssColor(fillColor, 0.5)} />
      ) : (
        <polyline {...look} fill="none" />
      )}
    </svg>
  )
}
