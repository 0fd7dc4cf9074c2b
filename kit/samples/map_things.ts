/*
 * Holds the objects of a sample map as plain data, placed by metres around one camp. A helper
 * turns those offsets into coordinates, and two more build lines and squares from it, so moving
 * the camp moves everything along. The lists are computed once from top to bottom, so each helper
 * has to stand above its first use.
 */
import type { CameraModel } from '../../src/map_sdk/factories/camera_factory'
import type { HeatMapModel } from '../../src/map_sdk/factories/heat_map_factory'
import { circleIcon, type MarkerModel } from '../../src/map_sdk/factories/markers_factory'
import type { PolygonModel, PolylineModel } from '../../src/map_sdk/factories/shape_models'
import { scaleCones } from '../../src/map_sdk/heat_map_utils'
import type { LocationCoordinates } from '../../src/models/location_coordinates'

/**
 * The 91,500 metres per degree of longitude used below hold near this latitude: 111,320 times the
 * cosine of 34.65° is about 91,600. A camp much further north or south needs another figure.
 */
export const camp = { lat: 34.65, lon: -94.18 }

/** Metres east and north of the camp. */
const at = (east: number, north: number): LocationCoordinates => ({
  lat: camp.lat + north / 111_325,
  lon: camp.lon + east / 91_500,
})

/**
 * The first one, 300 m west and 500 m north, comes out at about 34.65449, -94.18328. Only the
 * cameras have an angle.
 */
export const cameras: readonly CameraModel[] = [
  { id: 'camera 1', ...at(-300, 500), deviceType: 'camera', angle: 120 },
  { id: 'camera 2', ...at(100, 620), deviceType: 'camera', angle: 200 },
  { id: 'feeder', ...at(250, 380), deviceType: 'feeder' },
  { id: 'weather station', ...at(-120, 330), deviceType: 'rws' },
  { id: 'camera 3', ...at(-90, 350), deviceType: 'camera', angle: 300 },
]

export const markers: readonly MarkerModel[] = [
  { id: 'stand', ...at(330, 100), icon: circleIcon('#63ed00', 12), iconAnchor: 'center' },
]

/**
 * The same bent line, shifted north or south. With -60 it runs through norths of -60, 60, -100 and
 * -140, so the three lines below lie 60 m apart and never cross.
 */
const route = (north: number) => [at(-350, north), at(-200, north + 120), at(-150, north - 40), at(50, north - 80)]

export const lines: readonly PolylineModel[] = [
  { id: 'path', points: route(0), lineColor: '#ffd36b', lineWidth: 4 },
  { id: 'creek', points: route(-60), lineColor: '#3d9bff', lineWidth: 4, lineType: 'dashed' },
  { id: 'fence', points: route(-120), lineColor: '#ff9a3d', lineWidth: 6, lineType: 'dotted' },
]

/**
 * Starts at the north-west corner and goes clockwise: 100, -50 and 250 reach from 100 to 350 m
 * east and from -50 down to -300 m. The first corner isn't repeated at the end.
 */
const square = (east: number, north: number, size: number) => [
  at(east, north),
  at(east + size, north),
  at(east + size, north - size),
  at(east, north - size),
]

/**
 * Points are a list of outlines, hence the extra brackets. The second area overlaps the first, and
 * each of its corners gets a dot of its own.
 */
export const areas: readonly PolygonModel[] = [
  { id: 'plot', points: [square(100, -50, 250)], fillColor: '#63ed0055', lineColor: '#63ed00', lineWidth: 3 },
  {
    id: 'field',
    points: [square(200, -200, 220).map(point => ({ ...point, pointColor: 'white', size: 8 }))],
    fillColor: '#ff331277',
    lineColor: '#ff3312',
    lineWidth: 3,
    lineType: 'dashed',
  },
]

const around = [0, 60, 120, 180, 240, 300]

/**
 * Each set of cones is scaled by a call of its own, so no heat map affects another. The first has
 * values from 0 to 35 in steps of 7; the last two differ only in place and in their single value,
 * 12 against 500.
 */
export const heatMaps: readonly HeatMapModel[] = [
  {
    id: 'busy all around',
    ...at(-250, -400),
    radius: 80,
    cones: scaleCones(around.map((angle, index) => ({ angle, value: index * 7 }))),
  },
  { id: 'quiet', ...at(-60, -430), radius: 80, cones: scaleCones([{ angle: 45, value: 12 }]) },
  { id: 'very busy', ...at(-120, -560), radius: 80, cones: scaleCones([{ angle: 45, value: 500 }]) },
]
