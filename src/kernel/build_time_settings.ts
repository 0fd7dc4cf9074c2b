type Env = Readonly<Record<string, string | undefined>>

interface LocalCloud {
  readonly url: string
  readonly mediaUrl: string
}

/** What a setting has to look like. `scripts/check_settings.ts` has an example of each format. */
export type SettingFormat =
  /** URL to which the app appends paths, without a slash at the end */
  | 'host'
  | 'host or empty'
  /** URL to which the app appends paths, with a slash at the end */
  | 'folder'
  /** URL that the app uses unchanged */
  | 'url'
  | 'hosts'
  /** Host name without "https://" */
  | 'name'
  | 'email'
  | 'phone'
  | 'key'
  | 'push key'
  | 'stun server'

interface SettingInfo {
  readonly name: string
  readonly value: string | undefined
  readonly format: SettingFormat
  readonly isRequired: boolean
}

/**
 * Reads the settings that differ between builds, such as hosts and keys. Set them as VITE_ variables in the environment
 * or an `.env` file. Settings that are read with `required` have defaults for the local cloud, a simulated server. A
 * production build has to set these. `onRead` is called for each setting. `SERVICES.md` describes the services.
 */
export function parseBuildTimeSettings(
  env: Env,
  { url: localCloud, mediaUrl: localMedia }: LocalCloud,
  onRead?: (setting: SettingInfo) => void,
) {
  const required = (name: string, format: SettingFormat, localDefault: string): string => {
    onRead?.({ name, value: env[name], format, isRequired: true })
    return env[name] ?? localDefault
  }
  const optional = (name: string, format: SettingFormat, defaultValue = ''): string => {
    onRead?.({ name, value: env[name], format, isRequired: false })
    return env[name] || defaultValue
  }
  /** An environment without a host of its own uses the production host. */
  const hostsOf = (name: string, localDefault: string) => {
    const prod = required(name, 'host', localDefault)
    const hostOf = (environment: string) => optional(`${name}_${environment}`, 'host', prod)
    return { dev: hostOf('DEV'), test: hostOf('TEST'), staging: hostOf('STAGING'), prod }
  }
  return {
    /** The server. After the sign-in, the app uses the one that `lookupHosts` returns for the user's region. */
    cloudHosts: hostsOf('VITE_CLOUD_HOST', localCloud),
    /** The server that handles sign-in for all regions. */
    lookupHosts: hostsOf('VITE_LOOKUP_HOST', localCloud),
    /** Photos and videos. Only this host receives the token for them. */
    mediaHosts: hostsOf('VITE_MEDIA_HOST', localMedia),
    /** The URL of the app's web host. Shared links begin with this URL. */
    webHosts: hostsOf('VITE_WEB_HOST', localCloud),
    /** Signaling server for live view. "{region}" is replaced by the camera's region. */
    signalingUrl: required('VITE_SIGNALING_URL', 'host', localCloud),
    /** STUN server for live view. "{region}" is replaced, as above. Not needed with the local cloud. */
    stunUrl: required('VITE_STUN_URL', 'stun server', ''),
    /** Any URL that always responds. Requested to check the connection after a failed or slow request. */
    pingUrl: required('VITE_PING_URL', 'url', `${localCloud}/ping`),
    /** Service for feature flags, and the key of its environment. */
    flagsUrl: required('VITE_FLAGS_URL', 'folder', `${localCloud}/flags/api/v1/`),
    flagsKey: required('VITE_FLAGS_KEY', 'key', 'local-flags-environment'),
    /** URL with which errors are reported, with its key. If empty, errors are only recorded in memory. */
    errorTrackingDsn: optional('VITE_ERROR_TRACKING_DSN', 'url'),
    /**
     * Host of the server's signed links, including its subdomains. Logs leave out the query of these links. If
     * `VITE_SIGNED_STORAGE_HOST` is set, the security policy also allows requests to this host. So set a host that
     * only the server's own storage uses.
     */
    signedStorageHost: required('VITE_SIGNED_STORAGE_HOST', 'name', 'amazonaws.com'),
    /** Service for notifications and messages. Empty if there is none. */
    pushUrl: required('VITE_PUSH_URL', 'host or empty', `${localCloud}/push`),
    /** Public key of the push service. Browsers need it to receive notifications while the app is closed. */
    pushKey: optional('VITE_PUSH_KEY', 'push key'),
    /** The app's ID on the phone, also accepted as the scheme of a link. */
    appId: optional('VITE_APP_ID', 'name', 'com.quarrow.cam'),
    /**
     * Host of the attribution service's short links. If such a link opens the app, the app ignores it: the
     * attribution service looks up the link's target, and then sends this target to the app as a second link.
     */
    attributionLinkHost: required('VITE_ATTRIBUTION_LINK_HOST', 'name', 'links.quarrow.example'),
    /** Website of the sister brand, which the QR codes of some devices point to. */
    deviceCodeHost: required('VITE_DEVICE_CODE_HOST', 'name', 'brackenly.example'),
    /** Opens the app's page in the store app of the phone. */
    storeUrl: env.VITE_STORE_URL || 'market://details?id=com.quarrow.cam',
    /** Web page of the store, for browsers that can't open the store app. */
    storeWebUrl: required('VITE_STORE_WEB_URL', 'url', 'https://quarrow.example/app'),
    /** How users reach support, in the US and in Europe. */
    support: {
      us: {
        email: required('VITE_SUPPORT_EMAIL_US', 'email', 'support@quarrow.example'),
        phone: required('VITE_SUPPORT_PHONE_US', 'phone', '800-555-0142'),
      },
      eu: {
        email: required('VITE_SUPPORT_EMAIL_EU', 'email', 'support.eu@quarrow.example'),
        phone: required('VITE_SUPPORT_PHONE_EU', 'phone', '+49-30-555-0142'),
      },
    },
    /**
     * Service of the support chat. In a browser, anybody could read the key that it needs. So let a proxy server add
     * the key to the requests.
     */
    supportChatUrl: required('VITE_SUPPORT_CHAT_URL', 'host', `${localCloud}/support`),
    supportChatKey: required('VITE_SUPPORT_CHAT_KEY', 'key', 'local-support-chat-key'),
    /** Terms that users accept when they pay. */
    termsUrls: {
      us: required('VITE_TERMS_URL_US', 'url', `${localCloud}/terms/us`),
      eu: required('VITE_TERMS_URL_EU', 'url', `${localCloud}/terms/eu`),
    },
    /** Frequently asked questions. */
    helpUrl: required('VITE_HELP_URL', 'url', `${localCloud}/hc/en-us`),
    /** Receives questions about the heat map. */
    heatMapEmail: required('VITE_HEAT_MAP_EMAIL', 'email', 'heatmap@quarrow.example'),
    /** Receives the problem reports that users send, with the app's log. */
    bugReportUrl: required('VITE_BUG_REPORT_URL', 'url', `${localCloud}/prod/bugreport`),
    bugReportKey: required('VITE_BUG_REPORT_KEY', 'key', 'local-bug-report-key-00001'),
    /** Sender of the emails for a new password. */
    resetSenderEmail: required('VITE_RESET_SENDER_EMAIL', 'email', 'no-reply@quarrow.example'),
    mapHosts: {
      /** Map styles, satellite images, terrain and the search for places. */
      maps: required('VITE_MAPS_HOST', 'host', `${localCloud}/maps`),
      /** Owners and rules of the land at a point. */
      land: required('VITE_LAND_HOST', 'host', `${localCloud}/land`),
      /** Map style with private land. */
      parcels: required('VITE_PARCELS_HOST', 'host', `${localCloud}/land`),
      /** Contour lines in feet. */
      contours: required('VITE_CONTOURS_HOST', 'host', `${localCloud}/land`),
      /** Relief without trees, measured by lidar. */
      lidar: required('VITE_LIDAR_HOST', 'host', `${localCloud}/land`),
      /** A satellite image for each month. */
      satellite: required('VITE_SATELLITE_HOST', 'host', `${localCloud}/land`),
      /** Rain, clouds, wind and temperature on the map. */
      weather: required('VITE_WEATHER_MAP_HOST', 'host', `${localCloud}/weather`),
    },
    /** The logo that the maps service requires on its maps. */
    mapLogoUrl: required('VITE_MAPS_LOGO', 'url', `${localCloud}/maps/logo.svg`),
    /** Two access keys of the maps service: one for its ready-made images, and one for everything else. */
    mapRasterToken: required('VITE_MAPS_RASTER_TOKEN', 'key', 'local-maps-raster-token'),
    mapBoxAccessToken: required('VITE_MAPBOX_TOKEN', 'key', 'local-maps-token'),
    /** Project of the service for analytics. If empty, nothing is sent. */
    mixPannelToken: optional('VITE_ANALYTICS_TOKEN', 'key'),
    /** Key of the service for weather on the map. */
    aerisApiKey: required('VITE_WEATHER_MAP_KEY', 'key', 'local-weather-map-key'),
    /** Weather and forecast of a place, unless the server names another URL and key. */
    weatherUrl: required('VITE_WEATHER_URL', 'url', `${localCloud}/weather-gateway/api`),
    weatherKey: required('VITE_WEATHER_KEY', 'key', 'local-weather-key'),
    /**
     * Deer forecast service. In a browser, anybody could read the key that it needs. So let a proxy server add the key
     * to the requests.
     */
    forecastUrl: required('VITE_FORECAST_URL', 'host', `${localCloud}/deer-forecast`),
    forecastKey: required('VITE_FORECAST_KEY', 'key', 'local-forecast-key'),
    /** Web page with more about the deer forecast. */
    forecastPageUrl: required('VITE_FORECAST_PAGE_URL', 'url', 'https://forecast.example/app'),
    /** Key of the service for monthly satellite images. */
    monthlySatelliteApiKey: required('VITE_SATELLITE_KEY', 'key', 'local-satellite-key'),
    /**
     * Further hosts that the page may send requests to. Needed for hosts whose names only the server
     * knows, such as those of other regions, maps and live views.
     * Example: `https://*.quarrow.example https://tiles.example`
     */
    otherHosts: required('VITE_OTHER_HOSTS', 'hosts', ''),
  } as const
}

/**
 * The URLs of this page's local cloud. End-to-end tests run in parallel, each with a local cloud of its own, and set
 * these URLs before the app loads. If the build sets a URL itself, that one is used instead.
 */
const { localCloudOfPage } = globalThis as { localCloudOfPage?: LocalCloud }
const buildEnvironment: Env = import.meta.env ?? {}

export const getLocalServerUrls = (env: Env): LocalCloud => ({
  url: env.VITE_LOCAL_CLOUD ?? 'http://127.0.0.1:4401',
  mediaUrl: env.VITE_LOCAL_MEDIA ?? 'http://127.0.0.1:4402',
})

export const appBuildTimeSettings = parseBuildTimeSettings(
  buildEnvironment,
  localCloudOfPage ?? getLocalServerUrls(buildEnvironment),
)

/** Features of this build, as listed in the log. What users see depends on the remote flags. */
export const featureFlagsShownInLog = {
  changeEnvFeature: false,
  reportBugFeature: false,
  requestMonitorFeature: false,
  showWeatherFeature: true,
  showHeatMapFeature: true,
  editCameraDirectionFeature: true,
  trackerFeature: true,
  analyticsFeature: true,
  privateLandsFeature: true,
  sharedAccessFeature: true,
  offlineModeFeature: false,
  offlineMapsFeature: false,
  wizardFeature: false,
  weatherOnMapFeature: true,
  vovaRiriForecastFeature: true,
  cursorBasedGalleryFeature: false,
  newMediaIndicatorSessionPersistenceFeature: false,
} as const
