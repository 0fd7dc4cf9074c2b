import * as z from 'zod/mini'
import { CloudProvider } from '../../cloud/cloud_provider'
import { getMapConfiguration, type MapConfiguratorModel } from '../../cloud/operations/map_configuration'
import { AppLogger } from '../../diagnostics/app_logger'
import { inHome } from '../../kernel/scope'
import { settings } from '../../kernel/settings'
import type { FeatureConfigModel, MapConfigModel } from '../../map_sdk/map_configuration'
import { optional } from '../../models/json'
import { Choices, userChoice } from '../../storage/choices'
import { weatherGateway } from './weather/data/weather_gateway'

const Addresses = z.object({ url: optional(z.string()), query: optional(z.string()) })
const MapParameters = z.object({
  hunting_lands: optional(Addresses),
  private_lands: optional(Addresses),
  public_lands: optional(Addresses),
  monthly_satellite: optional(Addresses),
  lidar: optional(Addresses),
})
const ThirdParties = z.object({ skyhall: optional(z.object({ url: optional(z.string()), key: optional(z.string()) })) })
type MapParameters = Partial<z.infer<typeof MapParameters>>

/** What the cloud said last: a map can't wait for it, and the next one has it. */
const mapParameters = userChoice('mapParameters', z.nullable(MapParameters), null)

/** Where maps get their land, and what else they can show. The cloud can change it without a new version of the app. */
export class MapConfiguratorUseCase {
  static readonly provided = inHome(get => new MapConfiguratorUseCase(get(CloudProvider), get(Choices)))
  #loading: Promise<void> | undefined

  constructor(
    private readonly cloud: Pick<CloudProvider, 'send'>,
    private readonly choices: Choices,
  ) {}

  /** Once for each time that the signed-in app opens. Never fails: the former one counts until a new one comes. */
  loadConfiguration(): Promise<void> {
    this.#loading ??= this.#load()
    return this.#loading
  }

  get mapConfig(): MapConfigModel {
    return configurationOf(this.choices.of(mapParameters).value ?? undefined)
  }

  async #load(): Promise<void> {
    try {
      const { maps, thirdParties }: MapConfiguratorModel = await this.cloud.send(getMapConfiguration())
      this.choices.set(mapParameters, z.parse(MapParameters, maps ?? {}))
      const { skyhall: weather } = z.parse(ThirdParties, thirdParties ?? {})
      if (weather?.url) this.choices.set(weatherGateway, { url: weather.url, key: weather.key ?? '' })
    } catch (error) {
      this.#loading = undefined
      AppLogger.e('Failed to load cloud config for map', error)
    }
  }
}

const { mapHosts: hosts, mapBoxAccessToken, mapRasterToken, monthlySatelliteApiKey, aerisApiKey } = settings

/** Those of a phone that the cloud has told nothing yet. */
const defaults: MapParameters = {
  hunting_lands: {
    url: 'mapbox://styles/plotvane/ckvtx3inh277y15mvduulmuuk',
    query: `${hosts.land}/api/v4/hunt/?fmt=wkt&a=1.5`,
  },
  public_lands: {
    url: 'mapbox://styles/plotvane/clar5gqfr004214pk3z9nszhh',
    query: `${hosts.land}/api/v4/padus/?fmt=wkt&a=1.5`,
  },
  private_lands: {
    url: `${hosts.parcels}/styles/parcels/`,
    query: `${hosts.land}/api/v4/parcel_tessend/?fmt=wkt&a=1.5`,
  },
}
const lidarUrl = `${hosts.lidar}/geoserver/gwc/service/tms/1.0.0/us:version2@EPSG:900913@png/{z}/{x}/{y}.png?flipY=true`
const satelliteUrl = `${hosts.satellite}/basemaps/v1/planet-tiles/global_monthly_$yyyy_$mm_mosaic/gmap/{z}/{x}/{y}.png?api_key=`

/** Everything that the app's maps can have on them. */
function configurationOf(told: MapParameters = defaults): MapConfigModel {
  const land = (type: FeatureConfigModel['type'], addresses: z.infer<typeof Addresses> | undefined) => ({
    type,
    url: addresses?.url,
    infoUrl: addresses?.query,
  })
  // The cloud sends it with its dollars escaped, and up to the key.
  const satellite = (told.monthly_satellite?.url ?? satelliteUrl).replaceAll('\\$', '$') + monthlySatelliteApiKey
  return {
    services: {
      host: hosts.maps,
      accessToken: mapBoxAccessToken,
      rasterToken: mapRasterToken,
      logoUrl: settings.mapLogoUrl,
    },
    features: [
      { type: 'cameras' },
      { type: 'heatMap' },
      { type: 'markers' },
      { type: 'polyline' },
      { type: 'polygon' },
      { type: 'drawing' },
      land('huntingLandsStyle', told.hunting_lands),
      land('publicLandsStyle', told.public_lands),
      land('privateLandsStyle', told.private_lands),
      {
        type: 'commonOverlays',
        name: 'lidar',
        url: told.lidar?.url ?? lidarUrl,
        properties: { order: 1, opacity: 1, minZoom: 12, maxZoom: 18 },
      },
      {
        type: 'commonOverlays',
        name: 'imperial',
        url: `${hosts.contours}/styles/contours_imperial/{z}/{x}/{y}@2x.png`,
      },
      {
        type: 'commonOverlays',
        name: 'metric',
        url: `${hosts.maps}/styles/v1/plotvane/lb57yejyy2nue0dxbn28rb0sd/tiles/256/{z}/{x}/{y}@2x?access_token=${mapRasterToken}`,
      },
      {
        type: 'weatherOverlay',
        url: `${hosts.weather}/${aerisApiKey || 'key'}/{params}/{z}/{x}/{y}/{minutes}.png`,
        properties: { opacity: 0.5, minZoom: 0, maxZoom: 21 },
      },
      {
        type: 'hillshadeOverlay',
        name: 'hillshade',
        properties: {
          'hillshade-accent-color': '#2f2f2f',
          'hillshade-shadow-color': '#918989',
          'hillshade-highlight-color': 0x3c3a2a,
          'hillshade-exaggeration': 0.5,
          'hillshade-illumination-direction': 180,
          'hillshade-illumination-anchor': 'viewport',
          order: 2,
        },
      },
      { type: 'location' },
      { type: 'monthlySatelliteOverlay', url: satellite, properties: { order: 3, minZoom: 0, maxZoom: 18 } },
    ],
  }
}
