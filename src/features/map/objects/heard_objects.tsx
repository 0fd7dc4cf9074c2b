import { useEffect, useMemo, useState } from 'react'
import { debounceTime } from 'rxjs'
import { useInstance } from '../../../kernel/page_context'
import { useValue } from '../../../kernel/state'
import type { MapController } from '../../../map_sdk/map_controller'
import { type LocationCoordinates, metersBetween } from '../../../models/location_coordinates'
import { middleOf } from '../../../models/map_objects/map_tool_model'
import { placeOfMarker } from '../../../models/map_objects/marker_model'
import { CameraMapBloc, canUseMapObjects } from '../camera_map_bloc'
import { HeatMapBloc } from '../heat_map_bloc'
import { ThingsOnMap } from '../things_on_map'
import { MapObjectsUseCase } from './data/map_objects_use_case'
import { MapWorkBloc } from './map_work_bloc'
import { objectsTexts as texts } from './objects_texts'

/** More would be in the way of what comes after them. */
const most = 20
const restMs = 500

/** What the user has marked and drawn around the middle of the map, the nearest first, for who can't tap it. */
export function HeardObjects({ map }: { readonly map: MapController }) {
  const work = useInstance(MapWorkBloc)
  const isShown = useValue(useInstance(CameraMapBloc).state, ({ cameras }) => canUseMapObjects(cameras))
  const isCounting = useValue(useInstance(HeatMapBloc).state, ({ data }) => data !== undefined)
  const isMaking = useValue(work.work, () => work.isBusy)
  const { markers, tools } = useInstance(MapObjectsUseCase)
  const listed = useValue(markers.list.records)
  const drawn = useValue(tools.list.records)
  const center = useRestingCenter(map)
  const near = useMemo(() => {
    const all = [
      ...(listed ?? []).map(object => ({ object, place: placeOfMarker(object), open: () => work.openMarker(object) })),
      ...(drawn ?? []).map(object => ({ object, place: middleOf(object.shape), open: () => work.openTool(object) })),
    ]
    return all
      .map(({ place, ...thing }) => ({ ...thing, far: metersBetween(center, place) }))
      .sort((one, other) => one.far - other.far)
      .slice(0, most)
  }, [listed, drawn, center, work])
  if (!isShown || isCounting || isMaking) return null
  return (
    <ThingsOnMap
      label={texts.nearObjects}
      things={near.map(({ object }) => ({ id: object.markerId, label: object.name }))}
      onChoose={id => near.find(({ object }) => object.markerId === id)?.open()}
    />
  )
}

/** Where the map has come to rest. */
function useRestingCenter(map: MapController): LocationCoordinates {
  const [center, setCenter] = useState(map.view.cameraState.value.center)
  useEffect(() => {
    const resting = map.view.cameraState.pipe(debounceTime(restMs)).subscribe(({ center }) => setCenter(center))
    return () => resting.unsubscribe()
  }, [map])
  return center
}
