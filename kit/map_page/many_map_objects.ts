import { CameraFactory } from '../../src/map_sdk/drawing/camera_factory'
import { HeatMapFactory } from '../../src/map_sdk/drawing/heat_map_factory'
import { PolygonFactory } from '../../src/map_sdk/drawing/polygon_factory'
import { PolylineFactory } from '../../src/map_sdk/drawing/polyline_factory'
import { scaleCones } from '../../src/map_sdk/heat_map_direction_cones'
import type { MapController } from '../../src/map_sdk/map_controller'

/**
 * Fills the map with as much as a hunting club may collect over some years: 2,000 cameras, 500 lines and areas, and a
 * heat map with 1,000 cones.
 */
export function fillToTheBrim(map: MapController): void {
  const { center } = map.view.cameraState.value
  let seed = 1
  const random = () => {
    seed = (seed * 16807) % 2147483647
    return seed / 2147483647
  }
  const createMany = <T>(count: number, make: (id: string) => T) =>
    Array.from({ length: count }, (_, id) => make(String(id)))
  const randomPointNear = ({ lon, lat }: typeof center, reach: number) => ({
    lon: lon + (random() - 0.5) * reach,
    lat: lat + (random() - 0.5) * reach,
  })
  const randomPoint = () => randomPointNear(center, 0.16)

  map
    .getFeature(CameraFactory)
    ?.setCameras(createMany(2000, id => ({ id, ...randomPoint(), deviceType: 'camera', angle: random() * 360 })))
  map.getFeature(PolylineFactory)?.setLines(
    createMany(250, id => {
      const start = randomPoint()
      return { id, points: createMany(12, () => randomPointNear(start, 0.01)), lineColor: 'orange', lineWidth: 3 }
    }),
  )
  map.getFeature(PolygonFactory)?.setPolygons(
    createMany(250, id => {
      const { lon, lat } = randomPoint()
      const corner = (east: number, north: number) => ({ lon: lon + east * 0.006, lat: lat + north * 0.006 })
      const points = [[corner(0, 0), corner(1, 0), corner(1, 1), corner(0, 1)]]
      return { id, points, fillColor: '#ff331255', lineColor: 'red', lineWidth: 2 }
    }),
  )
  map.getFeature(HeatMapFactory)?.setHeatMaps(
    createMany(200, id => {
      const angles = [0, 72, 144, 216, 288]
      const cones = scaleCones(angles.map(angle => ({ angle, value: Math.round(random() * 50) })))
      return { id, ...randomPoint(), radius: 80, cones }
    }),
  )
}
