import type { ExpressionSpecification, LayerSpecification } from 'maplibre-gl'
import { colors } from '../../theme/colors'
import { boldMapFont } from '../engine/fonts'
import { createCanvasImageData, type MapIconRegistry } from '../engine/map_icon_registry'
import { minMapZoomToShowHeatMapCones } from './heat_map_cones'

/** Colors of the heat map, from few to many photos. */
const heatColors = ['#ffd36b', '#ff9a3d', '#ff5a2b', '#d90003'] as const
const ratioColor: ExpressionSpecification = [
  'interpolate',
  ['linear'],
  ['get', 'ratio'],
  ...heatColors.flatMap((color, index) => [index / (heatColors.length - 1), color]),
] as unknown as ExpressionSpecification

export function registerHeatMapImages(images: MapIconRegistry): void {
  for (const [index, color] of heatColors.entries()) images.register(`heat_map_cone_${index}`, () => paintCone(color))
}

/** Draws a cone that points up. The map then rotates this icon. */
function paintCone(color: string): ImageData {
  const radius = 46
  return createCanvasImageData(radius * 2, radius * 2, canvas => {
    canvas.translate(radius, radius)
    const fade = canvas.createRadialGradient(0, 0, 12, 0, 0, radius)
    fade.addColorStop(0, color)
    fade.addColorStop(1, `${color}66`)
    canvas.fillStyle = fade
    canvas.beginPath()
    canvas.moveTo(0, 0)
    canvas.arc(0, 0, radius, (-Math.PI * 2) / 3, -Math.PI / 3)
    canvas.fill()
  })
}

const isPart = (part: string): ExpressionSpecification => ['==', ['get', 'part'], part]
const coneSource = { source: 'heat_map_cone_source' }
/**
 * Common properties of the layers that show a camera's directions as cones in their real size. These layers are only
 * visible when the user has zoomed in.
 */
const closeUpCones = { ...coneSource, minzoom: minMapZoomToShowHeatMapCones }
const alwaysVisible = { 'text-allow-overlap': true, 'text-ignore-placement': true }

export const heatMapLayers: readonly LayerSpecification[] = [
  {
    id: 'heat_map_cone_images_layer',
    type: 'symbol',
    ...coneSource,
    filter: isPart('direction'),
    layout: {
      'icon-image': [
        'step',
        ['get', 'ratio'],
        'heat_map_cone_0',
        0.26,
        'heat_map_cone_1',
        0.55,
        'heat_map_cone_2',
        0.8,
        'heat_map_cone_3',
      ],
      'icon-size': ['+', 0.65, ['*', 0.5, ['get', 'size']]],
      'icon-rotate': ['get', 'angle'],
      'icon-rotation-alignment': 'map',
      'icon-allow-overlap': true,
      'icon-ignore-placement': true,
    },
  },
  {
    id: 'heat_map_footprint_layer',
    type: 'fill',
    ...closeUpCones,
    filter: isPart('footprint'),
    paint: { 'fill-color': colors.shadow, 'fill-opacity': 0.35 },
  },
  {
    id: 'heat_map_cone_layer',
    type: 'fill',
    ...closeUpCones,
    filter: isPart('cone'),
    paint: { 'fill-color': ratioColor, 'fill-opacity': 0.75 },
  },
  {
    id: 'heat_map_cone_border_layer',
    type: 'line',
    ...closeUpCones,
    filter: ['==', ['geometry-type'], 'Polygon'],
    paint: { 'line-color': colors.primary, 'line-width': 1, 'line-opacity': 0.6 },
  },
  {
    id: 'heat_map_cone_number_layer',
    type: 'symbol',
    ...closeUpCones,
    filter: isPart('number'),
    layout: {
      'text-field': ['to-string', ['get', 'value']],
      'text-font': boldMapFont,
      'text-size': 13,
      ...alwaysVisible,
    },
    paint: { 'text-color': colors.primary, 'text-halo-color': colors.shadow, 'text-halo-width': 1 },
  },
  {
    id: 'heat_map_layer',
    type: 'circle',
    source: 'heat_map_source',
    paint: {
      'circle-color': ratioColor,
      // At high zooms, the circle is small, because sectors around it show the number of photos for each direction.
      'circle-radius': [
        'interpolate',
        ['linear'],
        ['zoom'],
        16.5,
        ['interpolate', ['linear'], ['get', 'ratio'], 0, 13, 1, 24],
        17.5,
        12,
      ],
      'circle-stroke-color': colors.primary,
      'circle-stroke-width': 2,
    },
  },
  {
    id: 'heat_map_number_layer',
    type: 'symbol',
    source: 'heat_map_source',
    layout: {
      // Shortens thousands, such as "1.2k".
      'text-field': [
        'case',
        ['<', ['get', 'value'], 1000],
        ['to-string', ['get', 'value']],
        ['concat', ['to-string', ['/', ['round', ['/', ['get', 'value'], 100]], 10]], 'k'],
      ],
      'text-font': boldMapFont,
      'text-size': 12,
      ...alwaysVisible,
    },
    paint: { 'text-color': ['case', ['>', ['get', 'ratio'], 0.5], colors.primary, colors.surface] },
  },
  {
    id: 'heat_map_selection_layer',
    type: 'circle',
    source: 'heat_map_selection_source',
    paint: {
      'circle-color': 'transparent',
      'circle-radius': ['interpolate', ['linear'], ['get', 'ratio'], 0, 18, 1, 29],
      'circle-stroke-color': colors.primary,
      'circle-stroke-width': 3,
    },
  },
]
