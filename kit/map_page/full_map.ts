import { CameraFactory } from '../../src/map_sdk/factories/camera_factory'
import { HeatMapFactory } from '../../src/map_sdk/factories/heat_map_factory'
import { PolygonFactory } from '../../src/map_sdk/factories/polygon_factory'
import { PolylineFactory } from '../../src/map_sdk/factories/polyline_factory'
import { scaleCones } from '../../src/map_sdk/heat_map_utils'
import type { MapController } from '../../src/map_sdk/map_controller'

/** As much as a club gathers in some years: 2,000 pins, 500 lines and areas, 1,000 cones of a heat map. */
export function fillToTheBrim(map: MapController): void {
  const { center } = map.view.cameraState.value
  let seed = 1
  const random = () => {
    seed = (seed * 16807) % 2147483647
    return seed / 2147483647
  }
  const many = <T>(count: number, make: (id: string) => T) => Array.from({ length: count }, (_, id) => make(String(id)))
  const around = ({ lon, lat }: typeof center, reach: number) => ({
    lon: lon + (random() - 0.5) * reach,
    lat: lat + (random() - 0.5) * reach,
  })
  const place = () => around(center, 0.16)

  map
    .getFeature(CameraFactory)
    ?.setCameras(many(2000, id => ({ id, ...place(), deviceType: 'camera', angle: random() * 360 })))
  map.getFeature(PolylineFactory)?.setLines(
    many(250, id => {
      const start = place()
      return { id, points: many(12, () => around(start, 0.01)), lineColor: 'orange', lineWidth: 3 }
    }),
  )
  map.getFeature(PolygonFactory)?.setPolygons(
    many(250, id => {
      const { lon, lat } = place()
      const corner = (east: number, north: number) => ({ lon: lon + east * 0.006, lat: lat + north * 0.006 })
      const points = [[corner(0, 0), corner(1, 0), corner(1, 1), corner(0, 1)]]
      return { id, points, fillColor: '#ff331255', lineColor: 'red', lineWidth: 2 }
    }),
  )
  map.getFeature(HeatMapFactory)?.setHeatMaps(
    many(200, id => {
      const angles = [0, 72, 144, 216, 288]
      const cones = scaleCones(angles.map(angle => ({ angle, value: Math.round(random() * 50) })))
      return { id, ...place(), radius: 80, cones }
    }),
  )
}
