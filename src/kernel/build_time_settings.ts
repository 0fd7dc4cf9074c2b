type Env = Readonly<Record<string, string | undefined>>

interface LocalCloud {
  readonly url: string
  readonly mediaUrl: string
}

/**
 * Reads the settings that differ between builds, such as hosts and keys. Set them as VITE_ variables in the environment
 * or an `.env` file. Settings that are read with `required` have defaults for the local cloud, a simulated server. A
 * production build has to set these, and `onMissing` is called for each one that is missing.
 */
export function parseBuildTimeSettings(
  env: Env,
  { url: localCloud, mediaUrl: localMedia }: LocalCloud,
  onMissing?: (name: string) => void,
) {
  const required = (name: string, localDefault: string): string => {
    if (env[name] === undefined) onMissing?.(name)
    return env[name] ?? localDefault
  }
  /** An environment without a host of its own uses the production host. */
  const hostsOf = (name: string, localDefault: string) => {
    const prod = required(name, localDefault)
    const [dev = prod, test = prod, staging = prod] = ['DEV', 'TEST', 'STAGING'].map(each => env[`${name}_${each}`])
    return { dev, test, staging, prod }
  }
  return {
    cloudHosts: hostsOf('VITE_CLOUD_HOST', localCloud),
    lookupHosts: hostsOf('VITE_LOOKUP_HOST', localCloud),
    mediaHosts: hostsOf('VITE_MEDIA_HOST', localMedia),
    /** The URL of the app's web host, for each environment. Shared links begin with this URL. */
    webHosts: hostsOf('VITE_WEB_HOST', localCloud),
    /** Signaling server for live view; "{region}" is replaced by the camera's region. */
    signalingUrl: required('VITE_SIGNALING_URL', localCloud),
    /** STUN server. Not needed with the local cloud. */
    stunUrl: env.VITE_STUN_URL ?? '',
    /** Any URL that always responds. Requested to check the connection after a failed or slow request. */
    pingUrl: required('VITE_PING_URL', `${localCloud}/ping`),
    flagsUrl: required('VITE_FLAGS_URL', `${localCloud}/flags/api/v1/`),
    flagsKey: required('VITE_FLAGS_KEY', 'local-flags-environment'),
    /** If empty, errors are only recorded in memory. */
    errorTrackingDsn: env.VITE_ERROR_TRACKING_DSN ?? '',
    /**
     * Host of the server's signed links, including its subdomains. Logs leave out the query of these links. If
     * `VITE_SIGNED_STORAGE_HOST` is set, the security policy also allows requests to this host. So set a host that
     * only the server's own storage uses.
     */
    signedStorageHost: required('VITE_SIGNED_STORAGE_HOST', 'amazonaws.com'),
    /** URL of the service for notifications and messages. Empty if there is none. */
    pushUrl: required('VITE_PUSH_URL', `${localCloud}/push`),
    /** Public key of the push service. Browsers need it to receive notifications while the app is closed. */
    pushKey: env.VITE_PUSH_KEY ?? '',
    /** The app's ID on the phone, also accepted as the scheme of a link. */
    appId: env.VITE_APP_ID ?? 'com.quarrow.cam',
    /**
     * Host of the attribution service's short links. If such a link opens the app, the app ignores it: the
     * attribution service looks up the link's target, and then sends this target to the app as a second link.
     */
    attributionLinkHost: required('VITE_ATTRIBUTION_LINK_HOST', 'links.quarrow.example'),
    /** Website of the sister brand, which the QR codes of some devices point to. */
    deviceCodeHost: required('VITE_DEVICE_CODE_HOST', 'brackenly.example'),
    storeUrl: env.VITE_STORE_URL ?? 'market://details?id=com.quarrow.cam',
    /** Web page of the store, for browsers that can't open the store app. */
    storeWebUrl: required('VITE_STORE_WEB_URL', 'https://quarrow.example/app'),
    support: {
      us: {
        email: required('VITE_SUPPORT_EMAIL_US', 'support@quarrow.example'),
        phone: required('VITE_SUPPORT_PHONE_US', '800-555-0142'),
      },
      eu: {
        email: required('VITE_SUPPORT_EMAIL_EU', 'support.eu@quarrow.example'),
        phone: required('VITE_SUPPORT_PHONE_EU', '+49-30-555-0142'),
      },
    },
    /**
     * Service of the support chat. In a browser, anybody could read the key that it needs. So let a proxy server add
     * the key to the requests.
     */
    supportChatUrl: required('VITE_SUPPORT_CHAT_URL', `${localCloud}/support`),
    supportChatKey: required('VITE_SUPPORT_CHAT_KEY', 'local-support-chat-key'),
    /** Terms that users accept when they pay. */
    termsUrls: {
      us: required('VITE_TERMS_URL_US', `${localCloud}/terms/us`),
      eu: required('VITE_TERMS_URL_EU', `${localCloud}/terms/eu`),
    },
    /** Frequently asked questions. */
    helpUrl: required('VITE_HELP_URL', `${localCloud}/hc/en-us`),
    heatMapEmail: required('VITE_HEAT_MAP_EMAIL', 'heatmap@quarrow.example'),
    bugReportUrl: required('VITE_BUG_REPORT_URL', `${localCloud}/prod/bugreport`),
    bugReportKey: required('VITE_BUG_REPORT_KEY', 'local-bug-report-key-00001'),
    /** Sender of the emails for a new password. */
    resetSenderEmail: required('VITE_RESET_SENDER_EMAIL', 'no-reply@quarrow.example'),
    mapHosts: {
      maps: required('VITE_MAPS_HOST', `${localCloud}/maps`),
      land: required('VITE_LAND_HOST', `${localCloud}/land`),
      parcels: required('VITE_PARCELS_HOST', `${localCloud}/land`),
      contours: required('VITE_CONTOURS_HOST', `${localCloud}/land`),
      lidar: required('VITE_LIDAR_HOST', `${localCloud}/land`),
      satellite: required('VITE_SATELLITE_HOST', `${localCloud}/land`),
      weather: required('VITE_WEATHER_MAP_HOST', `${localCloud}/weather`),
    },
    mapLogoUrl: required('VITE_MAPS_LOGO', `${localCloud}/maps/logo.svg`),
    /** Token for raster tiles of the maps service. */
    mapRasterToken: env.VITE_MAPS_RASTER_TOKEN ?? '',
    mapBoxAccessToken: env.VITE_MAPBOX_TOKEN ?? '',
    mixPannelToken: env.VITE_ANALYTICS_TOKEN ?? '',
    aerisApiKey: env.VITE_WEATHER_MAP_KEY ?? '',
    weatherUrl: required('VITE_WEATHER_URL', `${localCloud}/weather-gateway`),
    weatherKey: required('VITE_WEATHER_KEY', 'local-weather-key'),
    /**
     * Deer forecast service. In a browser, anybody could read the key that it needs. So let a proxy server add the key
     * to the requests.
     */
    forecastUrl: required('VITE_FORECAST_URL', `${localCloud}/deer-forecast`),
    forecastKey: required('VITE_FORECAST_KEY', 'local-forecast-key'),
    forecastPageUrl: required('VITE_FORECAST_PAGE_URL', 'https://forecast.example/app'),
    monthlySatelliteApiKey: env.VITE_SATELLITE_KEY ?? '',
    /**
     * Further hosts that the page may send requests to. Needed for hosts whose names only the server
     * knows, such as those of other regions, maps and live views.
     * Example: `https://*.quarrow.example https://tiles.example`
     */
    otherHosts: required('VITE_OTHER_HOSTS', ''),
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
