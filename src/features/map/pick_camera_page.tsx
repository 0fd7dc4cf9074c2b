import { useEffect, useState } from 'react'
import { useDependency } from '../../kernel/page_context'
import type { PageProps } from '../../kernel/route'
import { getTestIdAttributes } from '../../kernel/test_attributes'
import { CameraFactory } from '../../map_sdk/drawing/camera_factory'
import type { ConfigModel } from '../../map_sdk/initial_map_configuration'
import type { MapController } from '../../map_sdk/map_controller'
import { MapWidget } from '../../map_sdk/map_widget'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import { defaultDeviceCoordinates } from '../../models/location_coordinates'
import text from '../../theme/text.module.css'
import { PageFrame } from '../../widgets/frames/page_frame'
import { Button } from '../../widgets/touch/button'
import styles from './edit_location_page.module.css'
import { MapConfiguratorUseCase } from './map_configurator_use_case'
import { cameraPickerTexts as texts } from './pick_camera_texts'
import { ScreenReaderButtonList } from './screen_reader_button_list'
import { getSpacedPointsAroundCenter } from './spaced_points_around_center'

/** Distance between two pins, large enough to tap each of them with a finger. */
const spacingM = 150
const marginPx = 72
const closeZoom = 15

/**
 * Lets the user pick a camera that has no location yet. All of these cameras have the same default location, so their
 * pins are spread around it.
 */
export default function PickCameraPage({
  argument: { cameras },
  close,
}: PageProps<{ readonly cameras: readonly AppCameraModel[] }, AppCameraModel>) {
  const configurator = useDependency(MapConfiguratorUseCase)
  const [configuration] = useState<ConfigModel>(() => ({
    ...configurator.mapConfig,
    features: [{ type: 'cameras', properties: { areClustersEnabled: false } }],
    point: defaultDeviceCoordinates,
    style: 'satellite',
  }))
  const [map, setMap] = useState<MapController>()
  const [pickedId, setPickedId] = useState<string>()
  const picked = cameras.find(({ id }) => id === pickedId)

  const open = (opened: MapController) => {
    const { view } = opened
    const places = getSpacedPointsAroundCenter(defaultDeviceCoordinates, cameras.length, spacingM)
    const pins = opened.getFeature(CameraFactory)
    pins?.setCameras(
      cameras.map(({ id }, at) => ({ ...defaultDeviceCoordinates, ...places[at], id, deviceType: 'camera' as const })),
    )
    if (pins) pins.onCameraTap = ({ id }) => setPickedId(id)
    opened.onMapTap = () => setPickedId(undefined)
    view.setGestures({ rotate: false })
    view.fitToPoints(places, marginPx)
    view.moveCamera({ zoom: Math.min(closeZoom, view.cameraState.value.zoom) })
    setMap(opened)
    return () => setMap(undefined)
  }
  useEffect(() => {
    const pins = map?.getFeature(CameraFactory)
    pins?.select(pickedId)
    if (pins?.selected) map?.view.moveCamera({ point: pins.selected, isAnimated: true })
  }, [map, pickedId])

  return (
    <PageFrame
      title={texts.title}
      content="fills"
      bottom={
        <Button
          look="filled"
          disabled={!picked}
          onClick={() => close(picked)}
          {...getTestIdAttributes('pickCamera_choose')}
        >
          {texts.choose}
        </Button>
      }
    >
      <p className={`${styles.hint} ${text.bodyMedium}`} role="status">
        {picked?.name ?? texts.hint}
      </p>
      <div className={styles.area}>
        {map && (
          <ScreenReaderButtonList label={texts.cameras} objects={cameras.map(toListedObject)} onChoose={setPickedId} />
        )}
        <MapWidget configuration={configuration} onMapReady={open} />
      </div>
    </PageFrame>
  )
}

const toListedObject = ({ id, name }: AppCameraModel) => ({ id, label: name })
