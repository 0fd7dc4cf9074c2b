import type { HeatMapAggregationModel } from '../../cloud/api_calls/heat_map_photo_counts'
import { getDetectionZoneCount, settingFactoryOf } from '../../domain/devices/settings/setting_factory'
import type { HeatMapModel } from '../../map_sdk/drawing/heat_map_factory'
import { type HeatMapConeModel, scaleCones } from '../../map_sdk/heat_map_direction_cones'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import { deviceTypeOf } from '../../models/camera/device_kind'
import { getDeviceLocationOrDefault } from './camera_map_bloc'

/** One camera's data for the heat map and its sheet. */
export interface HeatMapDataModel extends HeatMapModel {
  readonly name: string
  /** Not the model, but the device's category: see `AppCameraModel`. */
  readonly modelName: string
  readonly typeName: string
  /** The most frequent tags, with their number of photos. */
  readonly tags: readonly { readonly value: string; readonly count: number }[]
}

type Counts = HeatMapAggregationModel['trackerInfos']

const maxTags = 4
const defaultReachFeet = 80

/**
 * The server's names of the directions that each of the six lenses of a 360° camera covers. Photos with an unknown
 * direction count as north.
 */
const lensDirections: readonly (readonly string[])[] = [
  ['North_NorthWest', 'North', 'North_NorthEast', 'unknown'],
  ['NorthEast', 'East_NorthEast', 'East'],
  ['East_SouthEast', 'SouthEast'],
  ['South_SouthEast', 'South', 'South_SouthWest'],
  ['SouthWest', 'West_SouthWest'],
  ['West', 'West_NorthWest', 'NorthWest'],
]

/** The server's names of directions, in whole degrees clockwise from north. */
const degreesOf: Readonly<Record<string, number>> = {
  North: 0,
  North_NorthEast: 22,
  NorthEast: 45,
  East_NorthEast: 67,
  East: 90,
  East_SouthEast: 112,
  SouthEast: 135,
  South_SouthEast: 157,
  South: 180,
  South_SouthWest: 202,
  SouthWest: 225,
  West_SouthWest: 247,
  West: 270,
  West_NorthWest: 292,
  NorthWest: 315,
  North_NorthWest: 337,
}

const sum = (counts: Counts) => counts.reduce((total, { count }) => total + count, 0)

/** Returns which of a 180° camera's three zones a direction belongs to: left (0), middle (1) or right (2). */
function bandOf({ value = '' }: Counts[number]): number {
  const degrees = degreesOf[value] ?? 0
  const folded = degrees > 180 ? degrees - 180 : degrees
  return folded < 60 ? 0 : folded < 120 ? 1 : 2
}

/**
 * Returns the cones that the heat map draws for a camera. Each cone shows how many photos were taken in one
 * direction. The cones of a 360° camera always point in the same six directions, no matter how the camera is turned.
 */
function conesOf({ model, rotateAngle = 0 }: AppCameraModel, directions: Counts): readonly HeatMapConeModel[] {
  const cameraAngle = Math.round(rotateAngle)
  const zones = getDetectionZoneCount(settingFactoryOf(model))
  if (zones === 1) return scaleCones([{ angle: cameraAngle, value: sum(directions) }])
  if (zones === 3) {
    const inBand = (band: number) => sum(directions.filter(each => bandOf(each) === band))
    return scaleCones([-60, 0, 60].map((turn, band) => ({ angle: cameraAngle + turn, value: inBand(band) })))
  }
  const seenBy = (names: readonly string[]) => directions.filter(({ value = '' }) => names.includes(value))
  return scaleCones(lensDirections.map((names, lens) => ({ angle: lens * 60, value: sum(seenBy(names)) })))
}

/** Whether the heat map includes a device: only the user's own cameras. */
export const isDeviceInHeatMap = ({ model, isForeign }: AppCameraModel): boolean =>
  !isForeign && deviceTypeOf(model) === 'camera'

/** Returns one item for each camera, including those without photos. */
export function buildHeatMapData(
  cameras: readonly AppCameraModel[],
  aggregations: readonly HeatMapAggregationModel[],
): readonly HeatMapDataModel[] {
  const countsOf = (id: string, kind: HeatMapAggregationModel['aggregation']) =>
    aggregations.find(each => each.physicalDeviceIdentifier === id && each.aggregation === kind)?.trackerInfos ?? []
  return cameras.map(camera => ({
    id: camera.id,
    name: camera.name,
    modelName: camera.modelName ?? '',
    typeName: camera.typeName ?? '',
    ...getDeviceLocationOrDefault(camera),
    cones: conesOf(camera, countsOf(camera.id, 'direction')),
    radius: settingFactoryOf(camera.model).detectionRangeFeet ?? defaultReachFeet,
    tags: countsOf(camera.id, 'tags')
      .slice(0, maxTags)
      .flatMap(({ value, count }) => (value ? [{ value, count }] : []))
      .sort((one, other) => other.count - one.count),
  }))
}
