import { useEffect, useMemo, useState } from 'react'
import { debounceTime } from 'rxjs'
import { useDependency } from '../../../kernel/page_context'
import { useObservableValue } from '../../../kernel/state'
import type { MapController } from '../../../map_sdk/map_controller'
import { getDistanceInMeters, type LocationCoordinates } from '../../../models/location_coordinates'
import { getMapShapeCenter } from '../../../models/map_objects/map_shape'
import { getMarkerCoordinates } from '../../../models/map_objects/marker_model'
import { CameraMapBloc, canUseMapObjects } from '../camera_map_bloc'
import { HeatMapBloc } from '../heat_map_bloc'
import { ScreenReaderButtonList } from '../screen_reader_button_list'
import { MapObjectsUseCase } from './data/map_objects_use_case'
import { MapObjectEditorBloc } from './map_object_editor_bloc'
import { mapObjectTexts as texts } from './objects_texts'

/** Maximum number of objects in the list. Keyboard users have to step through all of them to reach what follows. */
const maxObjects = 20
const debounceMs = 500

/** Lists the objects nearest to the middle of the map, for screen readers and keyboards. */
export function ScreenReaderMapObjectList({ map }: { readonly map: MapController }) {
  const editor = useDependency(MapObjectEditorBloc)
  const isShown = useObservableValue(useDependency(CameraMapBloc).state, ({ cameras }) => canUseMapObjects(cameras))
  const hasHeatMap = useObservableValue(useDependency(HeatMapBloc).state, ({ data }) => data !== undefined)
  const isBusy = useObservableValue(editor.state, () => editor.isBusy)
  const { markers, tools } = useDependency(MapObjectsUseCase)
  const markerList = useObservableValue(markers.list.records)
  const toolList = useObservableValue(tools.list.records)
  const center = useRestingCenter(map)
  const nearest = useMemo(() => {
    const all = [
      ...(markerList ?? []).map(object => ({
        object,
        place: getMarkerCoordinates(object),
        open: () => editor.openMarker(object),
      })),
      ...(toolList ?? []).map(object => ({
        object,
        place: getMapShapeCenter(object.shape),
        open: () => editor.openTool(object),
      })),
    ]
    return all
      .map(({ place, ...thing }) => ({ ...thing, far: getDistanceInMeters(center, place) }))
      .sort((one, other) => one.far - other.far)
      .slice(0, maxObjects)
  }, [markerList, toolList, center, editor])
  if (!isShown || hasHeatMap || isBusy) return null
  return (
    <ScreenReaderButtonList
      label={texts.nearObjects}
      objects={nearest.map(({ object }) => ({ id: object.markerId, label: object.name }))}
      onChoose={id => nearest.find(({ object }) => object.markerId === id)?.open()}
    />
  )
}

/** The map's center. Only updated when the map stops moving. */
function useRestingCenter(map: MapController): LocationCoordinates {
  const [center, setCenter] = useState(map.view.cameraState.value.center)
  useEffect(() => {
    const subscription = map.view.cameraState
      .pipe(debounceTime(debounceMs))
      .subscribe(({ center }) => setCenter(center))
    return () => subscription.unsubscribe()
  }, [map])
  return center
}
