/*
 * Builds the configuration that a map opens with, from build-time settings, built-in addresses and
 * the addresses that the server sent last. Loading checks the server's answer and writes it to the
 * preferences, while the getter only reads the preferences and so never waits for the network.
 * Stored addresses and defaults are merged at each read, not when they are saved. The same answer
 * also supplies the address and key of the weather service, which go into a preference of their
 * own.
 */
import * as z from 'zod/mini'
import { getMapConfiguration, type MapConfiguratorModel } from '../../cloud/api_calls/map_configuration'
import { CloudProvider } from '../../cloud/cloud_provider'
import { AppLogger } from '../../diagnostics/app_logger'
import { appBuildTimeSettings } from '../../kernel/build_time_settings'
import { provideWhileSignedIn } from '../../kernel/scope'
import type { FeatureConfigModel, MapConfigModel } from '../../map_sdk/map_content_and_services'
import { createOptionalSchema } from '../../models/json_schemas'
import { defineUserPreference, PreferenceStore } from '../../storage/preference_store'
import { weatherServiceUrlAndKey } from './weather/data/weather_service_url_and_key'

const Addresses = z.object({ url: createOptionalSchema(z.string()), query: createOptionalSchema(z.string()) })
const MapParameters = z.object({
  hunting_lands: createOptionalSchema(Addresses),
  private_lands: createOptionalSchema(Addresses),
  public_lands: createOptionalSchema(Addresses),
  monthly_satellite: createOptionalSchema(Addresses),
  lidar: createOptionalSchema(Addresses),
})
const UrlAndKey = z.object({ url: createOptionalSchema(z.string()), key: createOptionalSchema(z.string()) })
/** The weather gateway has one of these names. */
const ThirdParties = z.object({ skyhall: createOptionalSchema(UrlAndKey), kestrin: createOptionalSchema(UrlAndKey) })
/**
 * Partial, so that `{}` and the three built-in maps on their own also satisfy the type.
 */
type MapParameters = Partial<z.infer<typeof MapParameters>>

/**
 * The latest configuration from the server, stored on the phone. Maps use it immediately when they open. A newer
 * configuration only applies to maps that open later.
 */
const mapParameters = defineUserPreference('mapParameters', z.nullable(MapParameters), null)

/** Configures the services and features of the app's maps. The server can change them without an app update. */
export class MapConfiguratorUseCase {
  static readonly provided = provideWhileSignedIn(
    get => new MapConfiguratorUseCase(get(CloudProvider), get(PreferenceStore)),
  )
  /**
   * The load that is running or has succeeded. Undefined before the first call and after a failed
   * request.
   */
  #loading: Promise<void> | undefined

  /**
   * Needs only `send` from the cloud, so a test can pass a plain object with that one method.
   */
  constructor(
    private readonly cloud: Pick<CloudProvider, 'send'>,
    private readonly preferences: PreferenceStore,
  ) {}

  /**
   * Loads the server's configuration, once per session. Never rejects: if loading fails, the stored configuration stays
   * in use, and the next call tries again.
   */
  loadConfiguration(): Promise<void> {
    // Calls that arrive while a request is running get the same promise, so they don't send a
    // second request.
    this.#loading ??= this.#load()
    return this.#loading
  }

  /**
   * Builds a new object at each access. The stored `null` from before the first load becomes
   * undefined, because only undefined makes the default `{}` of `configurationOf` apply.
   */
  get mapConfig(): MapConfigModel {
    return configurationOf(this.preferences.of(mapParameters).value ?? undefined)
  }

  async #load(): Promise<void> {
    try {
      const { maps, thirdParties }: MapConfiguratorModel = await this.cloud.send(getMapConfiguration())
      // Parsing comes before saving, so invalid map data throws while the stored value is still
      // untouched. An answer without `maps` is saved as an empty object, which brings back the
      // built-in addresses.
      this.preferences.set(mapParameters, z.parse(MapParameters, maps ?? {}))
      const { skyhall, kestrin } = z.parse(ThirdParties, thirdParties ?? {})
      const { weatherUrl, weatherKey } = appBuildTimeSettings
      // Takes the first entry that is present and fills its missing fields from the build-time
      // settings. With `skyhall: { url: 'a' }`, the result is the url `a` and the built-in
      // `weatherKey`, even if `kestrin` has a key: the two entries are never mixed.
      const { url = weatherUrl, key = weatherKey } = skyhall ?? kestrin ?? {}
      this.preferences.set(weatherServiceUrlAndKey, { url, key })
    } catch (error) {
      // Without this, `??=` would keep returning the finished promise of the failed attempt.
      this.#loading = undefined
      AppLogger.e('Failed to load cloud config for map', error)
    }
  }
}

const { mapHosts: hosts, mapBoxAccessToken, mapRasterToken, monthlySatelliteApiKey, aerisApiKey } = appBuildTimeSettings

/** Used until the server's configuration has been loaded for the first time, and for maps that are missing in it. */
const defaultLands = {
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
} satisfies MapParameters
/**
 * `{z}`, `{x}` and `{y}` have no `$` before them, so they stay in the text as placeholders for the
 * tile's zoom level and position.
 */
const lidarUrl = `${hosts.lidar}/geoserver/gwc/service/tms/1.0.0/us:version2@EPSG:900913@png/{z}/{x}/{y}.png?flipY=true`
/**
 * `$yyyy` and `$mm` also stay in the text, since only `${` starts an interpolation. The address
 * has to end with `api_key=`, because the key is appended to it.
 */
const satelliteUrl = `${hosts.satellite}/basemaps/v1/planet-tiles/global_monthly_$yyyy_$mm_mosaic/gmap/{z}/{x}/{y}.png?api_key=`

/** Returns the services and features of the app's maps. */
function configurationOf(parameters: MapParameters = {}): MapConfigModel {
  const land = (type: FeatureConfigModel['type'], map: keyof typeof defaultLands) => {
    // Falls back for a whole map, not for single fields: a stored entry that has only a `url`
    // doesn't get the built-in query.
    const { url, query } = parameters[map] ?? defaultLands[map]
    return { type, url, infoUrl: query }
  }
  // The server's address may have a backslash before each dollar sign: `\$yyyy_\$mm` becomes
  // `$yyyy_$mm`. The key is appended to the server's address too, so that address must end where
  // the key belongs.
  const satellite = (parameters.monthly_satellite?.url ?? satelliteUrl).replaceAll('\\$', '$') + monthlySatelliteApiKey
  // The server's parameters reach only the three land maps, the lidar overlay and the monthly
  // satellite overlay. Everything else comes from constants and build-time settings.
  return {
    services: {
      host: hosts.maps,
      accessToken: mapBoxAccessToken,
      rasterToken: mapRasterToken,
      logoUrl: appBuildTimeSettings.mapLogoUrl,
    },
    features: [
      { type: 'cameras' },
      { type: 'heatMap' },
      { type: 'markers' },
      { type: 'polyline' },
      { type: 'polygon' },
      { type: 'drawing' },
      land('huntingLandsStyle', 'hunting_lands'),
      land('publicLandsStyle', 'public_lands'),
      land('privateLandsStyle', 'private_lands'),
      {
        type: 'commonOverlays',
        name: 'lidar',
        url: parameters.lidar?.url ?? lidarUrl,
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
        url: `${hosts.weather}/${aerisApiKey}/{params}/{z}/{x}/{y}/{minutes}.png`,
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
