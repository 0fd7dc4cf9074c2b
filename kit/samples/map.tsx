import { CameraFactory } from '../../src/map_sdk/factories/camera_factory'
import type { MapController } from '../../src/map_sdk/map_controller'
import { MapWidget } from '../../src/map_sdk/map_widget'

export const title = 'Map'

const configuration = {
  point: { lat: 34.65, lon: -94.18 },
  style: 'none' as const,
  services: { host: 'http://localhost:4712/maps', accessToken: '', rasterToken: '' },
  features: [{ type: 'cameras' as const }],
}

export default function MapSample() {
  const fill = (map: MapController) => {
    Object.assign(globalThis, { map })
    const types = ['camera', 'feeder', 'rws'] as const
    map.getFeature(CameraFactory)?.setCameras(
      Array.from({ length: 12 }, (_, i) => ({
        id: `0123${i}`,
        lat: 34.65 + Math.sin(i * 7) * 0.008,
        lon: -94.18 + Math.cos(i * 5) * 0.004,
        deviceType: types[i % 3] ?? 'camera',
        angle: i % 3 ? undefined : i * 30,
      })),
    )
    map.getFeature(CameraFactory)?.select('01233')
  }
  return <MapWidget configuration={configuration} onMapReady={fill} />
}
