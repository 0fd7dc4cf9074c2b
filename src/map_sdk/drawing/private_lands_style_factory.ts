/*
 * Shows parcels on top of satellite tiles and highlights a tapped parcel in two stages. `style`
 * appends invisible fill layers to the loaded style, and `onTap` looks for the parcel in them and
 * highlights the geometry it finds. `getInfo` later replaces that geometry with the one from the
 * land service, but only if something is still highlighted when the answer arrives. A selection
 * that was cleared in the meantime therefore stays cleared.
 */
import type { Geometry } from 'geojson'
import type { LayerSpecification } from 'maplibre-gl'
import type { LocationCoordinates } from '../../models/location_coordinates'
import { colors } from '../../theme/colors'
import { readWkt } from '../../utils/wkt'
import { loadMapStyleDocument, type MapStyleDocument, type MapStyleLoader } from '../engine/base_style'
import { createGeoJsonFeature, GeoJsonMapSource } from '../engine/feature_source'
import { getRasterTileUrlTemplate } from '../engine/map_services'
import { createPrivateLandInfo, type PrivateLandsInfoModel } from '../land_info'
import type { MapFactory } from '../map_factory'
import type { MapTap } from '../map_view'
import { LandInfoMapStyleFactory } from './land_style_factory'
import { replaceMapFont } from './vector_overlay'

interface Selection {
  readonly id: string
  readonly geometry: Geometry
}

/**
 * `onTap` queries this ID and the same ID with the suffix `_ca`. Both have to match the IDs that
 * `selectableLayers` assigns.
 */
const selectableLayerId = 'private_selectable_area'

/** Shows private parcels with their owners over satellite images. Highlights the tapped one. */
export class PrivateLandsStyleFactory extends LandInfoMapStyleFactory {
  readonly #selection = new GeoJsonMapSource(({ id, geometry }: Selection) => createGeoJsonFeature(id, geometry, {}))

  constructor(...base: ConstructorParameters<typeof MapFactory>) {
    super(...base)
    const source = 'private_selection'
    this.view.scene.draw(source, {
      level: 'areas',
      order: -1,
      sources: { [source]: this.#selection },
      layers: [
        { id: source, type: 'fill', source, paint: { 'fill-color': colors.primary, 'fill-opacity': 0.25 } },
        { id: `${source}_line`, type: 'line', source, paint: { 'line-color': colors.primary, 'line-width': 3 } },
      ],
    })
  }

  override get style(): MapStyleLoader {
    // The satellite source comes after the spread, so it replaces a source called `background` in
    // the document. The document's own `background` layer is removed because layer IDs have to be
    // unique within a style.
    return async (services, signal) => {
      const document = await loadMapStyleDocument(`${this.styleUrl}style.json`, services, signal)
      const satellite = getRasterTileUrlTemplate('mapbox://styles/mapbox/satellite-streets-v12', services)
      return {
        version: 8,
        sources: { ...document.sources, background: { type: 'raster', tiles: [satellite], tileSize: 256 } },
        layers: [
          { id: 'background', type: 'raster', source: 'background' },
          ...document.layers.filter(({ id }) => id !== 'background').map(replaceMapFont),
          ...selectableLayers(document),
        ],
      }
    }
  }

  override setChosen(isChosen: boolean): void {
    super.setChosen(isChosen)
    if (!isChosen) this.clearSelection()
  }

  async getInfo(point: LocationCoordinates): Promise<PrivateLandsInfoModel | undefined> {
    const [land] = await this.getLands(point)
    const info = land && createPrivateLandInfo(land, point)
    // Highlights the complete outline from the service. The outline that is highlighted so far comes from the tapped
    // map tile, which may contain only a part of the parcel.
    if (info && this.#selection.items.length > 0) this.#select(readWkt(land.geometry))
    return info
  }

  override onTap(tap: MapTap): boolean {
    const [parcel] = this.isShown
      ? this.view.renderedFeatures([selectableLayerId, `${selectableLayerId}_ca`], tap.screen)
      : []
    // The base class is asked only if the tap hit a parcel, and the highlight changes only if the
    // base class accepts the tap.
    if (!parcel || !super.onTap(tap)) return false
    this.#select(parcel.geometry)
    return true
  }

  /**
   * Shows a list with a single item, so a new parcel replaces the previous one. `getInfo` relies
   * on the list being empty when nothing is selected.
   */
  #select(geometry: Geometry): void {
    this.#selection.show([{ id: 'parcel', geometry }])
  }

  clearSelection(): void {
    this.#selection.show([])
  }
}

/**
 * Returns invisible layers that cover the parcels, so that the app can find the parcel that the user taps. The map's
 * style has up to two layers with parcels, one for each country.
 */
function selectableLayers({ layers }: MapStyleDocument): LayerSpecification[] {
  const areas = layers.filter(layer => layer.type === 'fill')
  // Several fill layers may draw the same data, so they are merged by source and source layer. For
  // example, fills on `a x`, `a x` and `a y` result in two layers: the first gets the plain ID,
  // the second the one with `_ca`.
  const distinctAreas = new Map(areas.map(layer => [`${layer.source} ${layer['source-layer']}`, layer]))
  return [...distinctAreas.values()].slice(0, 2).map((layer, index) => ({
    id: index === 0 ? selectableLayerId : `${selectableLayerId}_ca`,
    type: 'fill',
    source: layer.source,
    ...(layer['source-layer'] && { 'source-layer': layer['source-layer'] }),
    paint: { 'fill-opacity': 0 },
  }))
}
