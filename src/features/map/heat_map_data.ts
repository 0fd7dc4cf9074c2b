import type { HeatMapAggregationModel } from '../../cloud/operations/heat_map'
import { detectionZoneCount, settingFactoryOf } from '../../domain/devices/settings/setting_factory'
import type { HeatMapModel } from '../../map_sdk/factories/heat_map_factory'
import { type HeatMapConeModel, scaleCones } from '../../map_sdk/heat_map_utils'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import { deviceTypeOf } from '../../models/camera/device_kind'
import { placeOf } from './camera_map_bloc'

/** What one camera has seen, as the map draws it and the sheet tells it. */
export interface HeatMapDataModel extends HeatMapModel {
  readonly name: string
  /** The maker's words for it. */
  readonly modelName: string
  readonly typeName: string
  /** The most frequent ones, with how often. */
  readonly tags: readonly { readonly value: string; readonly count: number }[]
}

type Counts = HeatMapAggregationModel['trackerInfos']

const mostTags = 4
const usualReachFeet = 80

/** Of the six lenses, by what the cloud calls the directions. One that it doesn't know counts as north. */
const lenses: readonly (readonly string[])[] = [
  ['North_NorthWest', 'North', 'North_NorthEast', 'unknown'],
  ['NorthEast', 'East_NorthEast', 'East'],
  ['East_SouthEast', 'SouthEast'],
  ['South_SouthEast', 'South', 'South_SouthWest'],
  ['SouthWest', 'West_SouthWest'],
  ['West', 'West_NorthWest', 'NorthWest'],
]

/** In the cloud's words, clockwise from north in whole degrees. */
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

/** The left, the middle and the right of a half circle. */
function bandOf({ value = '' }: Counts[number]): number {
  const degrees = degreesOf[value] ?? 0
  const folded = degrees > 180 ? degrees - 180 : degrees
  return folded < 60 ? 0 : folded < 120 ? 1 : 2
}

/** One for each way that the camera looks. One that looks all around has the same six, however it is turned. */
function conesOf({ model, rotateAngle = 0 }: AppCameraModel, directions: Counts): readonly HeatMapConeModel[] {
  const ahead = Math.round(rotateAngle)
  const zones = detectionZoneCount(settingFactoryOf(model))
  if (zones === 1) return scaleCones([{ angle: ahead, value: sum(directions) }])
  if (zones === 3) {
    const inBand = (band: number) => sum(directions.filter(each => bandOf(each) === band))
    return scaleCones([-60, 0, 60].map((turn, band) => ({ angle: ahead + turn, value: inBand(band) })))
  }
  const seenBy = (names: readonly string[]) => directions.filter(({ value = '' }) => names.includes(value))
  return scaleCones(lenses.map((names, lens) => ({ angle: lens * 60, value: sum(seenBy(names)) })))
}

/** The user's own cameras that can have seen something: a plan brings what they see to the cloud. */
export const isHeatMapCamera = ({ model, isForeign }: AppCameraModel): boolean =>
  !isForeign && deviceTypeOf(model) === 'camera'

/** One point for each camera, also for one that has seen nothing. */
export function buildHeatMapData(
  cameras: readonly AppCameraModel[],
  counted: readonly HeatMapAggregationModel[],
): readonly HeatMapDataModel[] {
  const countsOf = (id: string, kind: HeatMapAggregationModel['aggregation']) =>
    counted.find(each => each.physicalDeviceIdentifier === id && each.aggregation === kind)?.trackerInfos ?? []
  return cameras.map(camera => ({
    id: camera.id,
    name: camera.name,
    modelName: camera.modelName ?? '',
    typeName: camera.typeName ?? '',
    ...placeOf(camera),
    cones: conesOf(camera, countsOf(camera.id, 'direction')),
    radius: settingFactoryOf(camera.model).reachFeet ?? usualReachFeet,
    tags: countsOf(camera.id, 'tags')
      .slice(0, mostTags)
      .flatMap(({ value, count }) => (value ? [{ value, count }] : []))
      .sort((one, other) => other.count - one.count),
  }))
}
