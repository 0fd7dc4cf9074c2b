import type { LayerSpecification, SourceSpecification, StyleSpecification } from 'maplibre-gl'
import { worldStyle } from '../world/world_style'
import { fontFaces } from './fonts'
import { type MapServices, resolveAddress } from './map_services'

/** The general looks of the map. `none` asks no service: it's the world on board. */
export const commonMapStyles = [
  'satellite',
  'hybrid',
  'light',
  'terrain',
  'standard',
  'standardSatellite',
  'none',
] as const
export type CommonMapStyles = (typeof commonMapStyles)[number]
export type MapTheme = 'light' | 'dark' | 'system'

/** The newest two need features that only the service's own engine has; they show their closest older kin. */
const styleUrls: Readonly<Record<Exclude<CommonMapStyles, 'light' | 'none'>, string>> = {
  satellite: 'mapbox://styles/mapbox/satellite-v9',
  hybrid: 'mapbox://styles/mapbox/satellite-streets-v12',
  terrain: 'mapbox://styles/mapbox/outdoors-v12',
  standard: 'mapbox://styles/mapbox/streets-v12',
  standardSatellite: 'mapbox://styles/mapbox/satellite-streets-v12',
}

/** A style as a whole, or where it lies. */
export type BaseStyle = string | StyleSpecification

export function commonStyle(style: CommonMapStyles, theme: MapTheme): BaseStyle {
  if (style === 'none') return worldStyle
  if (style !== 'light') return styleUrls[style]
  return isDark(theme) ? 'mapbox://styles/mapbox/dark-v11' : 'mapbox://styles/mapbox/streets-v12'
}

const isDark = (theme: MapTheme) =>
  theme === 'system' ? matchMedia('(prefers-color-scheme: dark)').matches : theme === 'dark'

/** Any JSON from a map service. Fails with the status only: addresses carry keys. */
export async function getJson(url: string, services: MapServices, signal?: AbortSignal): Promise<unknown> {
  const response = await fetch(resolveAddress(url, services), signal ? { signal } : {})
  if (!response.ok) throw new Error(`Map service: ${response.status} for ${new URL(response.url).pathname}`)
  return response.json()
}

export interface StyleDocument extends StyleSpecification {
  readonly sources: Record<string, SourceSpecification>
  readonly layers: LayerSpecification[]
}

export async function getStyleDocument(
  url: string,
  services: MapServices,
  signal?: AbortSignal,
): Promise<StyleDocument> {
  const document = (await getJson(url, services, signal)) as Partial<StyleDocument> | null
  if (!document?.sources || !Array.isArray(document.layers)) throw new Error('Map service: not a style')
  return document as StyleDocument
}

/** Leaves out what belongs to the service's own engine, and adds the font of our layers. */
export async function loadBaseStyle(style: BaseStyle, services: MapServices, signal?: AbortSignal) {
  const { version, sources, layers, glyphs, sprite, light, terrain } =
    typeof style === 'string' ? await getStyleDocument(style, services, signal) : style
  const known: StyleSpecification = { version, sources, layers, 'font-faces': fontFaces }
  return Object.assign(known, glyphs && { glyphs }, sprite && { sprite }, light && { light }, terrain && { terrain })
}
