import { useDependency } from '../../kernel/page_context'
import { useObservableValue } from '../../kernel/state'
import { countCameraPhotosOnHeatMap, HeatMapFactory } from '../../map_sdk/drawing/heat_map_factory'
import type { MapController } from '../../map_sdk/map_controller'
import { addThousandsSeparators } from '../../utils/text'
import { CameraMapBloc } from './camera_map_bloc'
import { HeatMapBloc } from './heat_map_bloc'
import { mapTexts as texts } from './map_texts'
import { ScreenReaderButtonList } from './screen_reader_button_list'

/**
 * Lists the devices on the map for users of screen readers and keyboards. While the heat map is on, lists the cameras
 * of the heat map instead, with the number of photos from each.
 */
export function ScreenReaderDeviceList({ map }: { readonly map: MapController }) {
  const bloc = useDependency(CameraMapBloc)
  const { cameras, selectedId, compass } = useObservableValue(bloc.state)
  const { data } = useObservableValue(useDependency(HeatMapBloc).state)
  if (compass === 'compass') return null
  if (data) {
    return (
      <ScreenReaderButtonList
        label={texts.heatMap}
        objects={data.map(camera => ({
          id: camera.id,
          label: `${camera.name}: ${texts.detections(addThousandsSeparators(countCameraPhotosOnHeatMap(camera)))}`,
        }))}
        onChoose={id => map.getFeature(HeatMapFactory)?.onHeatMapTap?.(data.filter(camera => camera.id === id))}
      />
    )
  }
  return (
    <ScreenReaderButtonList
      label={texts.devices}
      objects={cameras.map(({ id, name }) => ({ id, label: name, isOpen: id === selectedId }))}
      onChoose={id => bloc.toggle(id)}
    />
  )
}
