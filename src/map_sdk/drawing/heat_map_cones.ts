import { destination } from '@turf/turf'
import type { Feature, Position } from 'geojson'
import type { LocationCoordinates } from '../../models/location_coordinates'
import { createGeoJsonFeature } from '../engine/feature_source'
import { convertCoordinatesToGeoJsonPosition } from '../geometry/measurer'
import type { HeatMapConeModel } from '../heat_map_direction_cones'

/**
 * A cone shows how many photos a camera has taken in one direction. From this zoom on, cones are drawn as areas on
 * the map. At lower zooms, small icons only show the directions.
 */
export const minMapZoomToShowHeatMapCones = 17

/** By how much the heat map's cones and their labels are enlarged at high zooms, so that they stay readable. */
interface Growth {
  readonly cone: number
  readonly label: number
  readonly isClose: boolean
}

export function getHeatMapScaleForZoom(zoom: number, metersPerPixel: number): Growth {
  const isClose = zoom >= minMapZoomToShowHeatMapCones
  const below = 20 - zoom
  const cone = isClose ? 3 * metersPerPixel + 0.66 + below / (3 - below / 1.3) : 1
  if (cone <= 1) return { cone: 1, label: 1, isClose }
  const label = zoom < 18.2 ? cone - (18.2 - zoom) * 0.08 * ((19.2 - zoom) * 2) ** 2 : cone
  return { cone, label, isClose }
}

/**
 * Returns the length of a heat map cone in feet. A camera's longest cone has the length `radius`, which is how far
 * the camera sees.
 */
export function getHeatMapConeLengthFeet(radius: number, ratio: number, growth: number): number {
  if (ratio === 1) return radius
  if (growth > 7) return radius * ratio
  const least = Math.min(radius * 0.1 * growth * 1.08, radius * 0.6)
  return least + Math.max(0, (radius - least) * (ratio - 0.1))
}

/** A sector of 60° with its tip at the camera. */
export function createCircleSectorOutline(tip: LocationCoordinates, reach: number, angle: number): Position[] {
  const start = convertCoordinatesToGeoJsonPosition(tip)
  const arc = Array.from({ length: 21 }, (_, step) => placeAt(tip, reach, angle - 30 + 3 * step))
  return [start, ...arc, start]
}

function labelPoint(tip: LocationCoordinates, radius: number, cone: HeatMapConeModel, growth: number): Position {
  const inset = 20 * Math.min(1, 2 * cone.ratio)
  const distance = getHeatMapConeLengthFeet(radius, cone.ratio, growth) - 1 - inset
  return placeAt(tip, cone.ratio >= 0.8 ? distance * 0.88 : distance, cone.angle)
}

const placeAt = (from: LocationCoordinates, feet: number, bearing: number): Position =>
  destination(convertCoordinatesToGeoJsonPosition(from), feet, bearing, { units: 'feet' }).geometry.coordinates

interface Camera extends LocationCoordinates {
  readonly id: string
  readonly radius: number
  readonly cones: readonly HeatMapConeModel[]
}

/** One of the shapes that the heat map draws for a camera's direction, such as the colored cone or its number. */
interface ConePart extends LocationCoordinates, HeatMapConeModel {
  readonly id: string
  readonly part: 'direction' | 'footprint' | 'cone' | 'number'
  readonly radius: number
  readonly growth: number
}

/**
 * Returns the shapes that the heat map draws for a camera, with a cone for each direction of the camera's photos.
 * `share` is the camera's share of all photos from the cameras on the screen. If the camera has only one cone, the
 * cone's size depends on this share.
 */
export function getHeatMapConeShapes(camera: Camera, share: number, growth: Growth): ConePart[] {
  const { id, lon, lat, radius, cones } = camera
  return cones.flatMap((each, index) => {
    const isLone = cones.length === 1
    const cone = { lon, lat, radius, ...each, ratio: isLone ? share : each.ratio }
    const part = (part: ConePart['part'], growth = 1): ConePart => ({
      ...cone,
      id: `${id}_${index}_${part}`,
      part,
      growth,
    })
    if (!growth.isClose) return each.value > 0 ? [part('direction')] : []
    return [
      part('footprint'),
      ...(isLone && each.value === 0 ? [] : [part('cone', growth.cone)]),
      ...(isLone ? [] : [part('number', growth.label)]),
    ]
  })
}

export function createHeatMapConeGeoJson(cone: ConePart): Feature {
  const { id, part, radius, ratio, growth, angle, value, size } = cone
  const properties = { part, ratio, angle, value, size }
  if (part === 'direction')
    return createGeoJsonFeature(
      id,
      { type: 'Point', coordinates: convertCoordinatesToGeoJsonPosition(cone) },
      properties,
    )
  if (part === 'number') {
    return createGeoJsonFeature(id, { type: 'Point', coordinates: labelPoint(cone, radius, cone, growth) }, properties)
  }
  const reach = part === 'cone' ? getHeatMapConeLengthFeet(radius, ratio, growth) : radius
  return createGeoJsonFeature(
    id,
    { type: 'Polygon', coordinates: [createCircleSectorOutline(cone, reach, angle)] },
    properties,
  )
}
