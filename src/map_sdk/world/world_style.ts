import type { ExpressionSpecification, LayerSpecification, Map as MapLibre, StyleSpecification } from 'maplibre-gl'
import { colors } from '../../theme/colors'
import { boldMapFont, mediumWeightMapFont } from '../engine/fonts'

const water = '#17222c'
const land = colors.surfaceContainerHigh
const line = '#5d5e66'

const sea = 'sea'

export function colorSeaAfterWorldMapLoads(map: MapLibre): void {
  map.on('sourcedata', ({ sourceId, isSourceLoaded }) => {
    if (sourceId === 'world' && isSourceLoaded && map.getLayer(sea))
      map.setPaintProperty(sea, 'background-color', water)
  })
}

/** Tiles also contain names for higher zooms. Hides them until the map is zoomed in that far. */
const isZoomReached: ExpressionSpecification = ['<=', ['get', 'zoom'], ['zoom']]

const nameLayer = (
  layer: string,
  size: number,
  color: string,
  options: { readonly isBold?: boolean; readonly isCapital?: boolean } = {},
): LayerSpecification => ({
  id: layer,
  type: 'symbol',
  source: 'world',
  'source-layer': layer,
  filter: isZoomReached,
  layout: {
    'text-field': ['get', 'name'],
    'text-font': options.isBold ? boldMapFont : mediumWeightMapFont,
    'text-size': ['interpolate', ['linear'], ['zoom'], 3, size, 10, size * 1.4],
    'text-transform': options.isCapital ? 'uppercase' : 'none',
    'text-letter-spacing': options.isCapital ? 0.08 : 0,
    'text-max-width': 7,
    'text-padding': 6,
    'symbol-sort-key': ['get', 'zoom'],
  },
  paint: { 'text-color': color, 'text-halo-color': land, 'text-halo-width': 1.2 },
})

const lineLayer = (layer: string, color: string, width: number, dash?: number[]): LayerSpecification => ({
  id: layer,
  type: 'line',
  source: 'world',
  'source-layer': layer,
  layout: { 'line-join': 'round' },
  paint: {
    'line-color': color,
    'line-width': ['interpolate', ['linear'], ['zoom'], 2, width * 0.5, 8, width * 1.5],
    ...(dash && { 'line-dasharray': dash }),
  },
})

/**
 * The built-in world map, which needs neither a connection nor an access key. Shows coasts, borders, rivers, lakes and
 * towns.
 */
export const builtInWorldMapStyle: StyleSpecification = {
  version: 8,
  sources: {
    world: { type: 'vector', tiles: ['world://{z}/{x}/{y}'], maxzoom: 4, attribution: 'Natural Earth, GeoNames' },
  },
  layers: [
    // The sea has the color of land until the land is loaded. Otherwise most users, who are on land, would see water at
    // first.
    { id: sea, type: 'background', paint: { 'background-color': land } },
    { id: 'land', type: 'fill', source: 'world', 'source-layer': 'land', paint: { 'fill-color': land } },
    { id: 'lake', type: 'fill', source: 'world', 'source-layer': 'lake', paint: { 'fill-color': water } },
    lineLayer('river', '#2c4152', 1),
    lineLayer('state', line, 0.8, [3, 2]),
    lineLayer('border', '#8b8c95', 1.2),
    nameLayer('town', 11, colors.onSurfaceVariant),
    nameLayer('state_name', 11, colors.outline, { isCapital: true }),
    nameLayer('country_name', 12, colors.onSurface, { isBold: true }),
  ],
}
