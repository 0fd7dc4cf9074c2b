import { useEffect } from 'react'
import { useInstance } from '../../../kernel/page_context'
import { useValue } from '../../../kernel/state'
import type { MapController } from '../../../map_sdk/map_controller'
import { isSameAs, type LocationCoordinates } from '../../../models/location_coordinates'
import { cssColor } from '../../../models/map_objects/argb_color'
import { centerOfShape, colorsOfTool, kindOfTool, type MapToolModel } from '../../../models/map_objects/map_tool_model'
import { placeOfMarker } from '../../../models/map_objects/marker_model'
import { readCategory } from '../../../models/map_objects/marker_types'
import { Button } from '../../../widgets/touch/button'
import { EditingControls } from './editing_controls'
import styles from './editing_controls.module.css'
import { MapWorkBloc, type SharedObject } from './map_work_bloc'
import { MarkerPin } from './marker_icons'
import { objectsTexts } from './objects_texts'
import { sharedObjectTexts as texts } from './shared_object_texts'

interface CopyPlacingProps {
  readonly map: MapController
  readonly of: SharedObject
}

const placeOf = ({ marker, tool }: SharedObject): LocationCoordinates =>
  marker ? placeOfMarker(marker) : centerOfShape(tool.shape)

/**
 * Lets the user choose where to put a copy of another user's marker, line or area. The copy stays in the middle of the
 * screen while the user moves the map.
 */
export function CopyPlacing({ map, of }: CopyPlacingProps) {
  const work = useInstance(MapWorkBloc)
  const { center } = useValue(map.view.cameraState)
  const originalPlace = placeOf(of)
  const hasMoved = !isSameAs(center, originalPlace, 5)
  useEffect(() => map.view.moveCamera({ point: placeOf(of) }), [map, of])

  const place = () => {
    const { ownerId, marker, tool } = of
    if (marker) work.openShared({ ownerId, marker: { ...marker, latitude: center.lat, longitude: center.lon } })
    else work.openShared({ ownerId, tool: { ...tool, shape: translateShape(tool, originalPlace, center) } })
  }
  return (
    <>
      {of.marker ? (
        <span className={styles.pin}>
          <MarkerPin {...of.marker} subtype={readCategory(of.marker.category).subtype} />
        </span>
      ) : (
        <Outline map={map} tool={{ ...of.tool, shape: translateShape(of.tool, originalPlace, center) }} />
      )}
      <EditingControls tip={texts.carryTip} stop={objectsTexts.stopPlacing} onStop={() => work.openShared(of)}>
        <Button look="filled" disabled={!hasMoved} onClick={place}>
          {texts.placeHere}
        </Button>
      </EditingControls>
    </>
  )
}

const translateShape = ({ shape }: MapToolModel, from: LocationCoordinates, to: LocationCoordinates) =>
  shape.map(ring => ring.map(({ lat, lon }) => ({ lat: lat + to.lat - from.lat, lon: lon + to.lon - from.lon })))

/**
 * The copied line or area. It's drawn over the map, not on it, so that it stays in the middle of the screen while the
 * map moves.
 */
function Outline({ map, tool }: { readonly map: MapController; readonly tool: MapToolModel }) {
  const points = (tool.shape[0] ?? []).map(point => {
    const { x, y } = map.view.screenPointOf(point)
    return `${x},${y}`
  })
  const { color, fillColor } = colorsOfTool(tool)
  const look = { stroke: cssColor(color), strokeWidth: 4, points: points.join(' ') }
  return (
    <svg className={styles.shape} aria-hidden="true">
      {kindOfTool(tool) === 'area' ? (
        <polygon {...look} fill={cssColor(fillColor, 0.5)} />
      ) : (
        <polyline {...look} fill="none" />
      )}
    </svg>
  )
}
