type Env = Readonly<Record<string, string | undefined>>

interface LocalCloud {
  readonly url: string
  readonly mediaUrl: string
}

/**
 * Everything that differs between builds: hosts, keys, addresses. A build sets them as VITE_ variables of its environment
 * or an `.env` file. What it takes from `own` has only a stand-in here, for the local cloud: an app for people has to set
 * it, and `onStandIn` hears what is missing.
 */
export function readSettings(
  env: Env,
  { url: localCloud, mediaUrl: localMedia }: LocalCloud,
  onStandIn?: (name: string) => void,
) {
  const own = (name: string, standIn: string): string => {
    if (env[name] === undefined) onStandIn?.(name)
    return env[name] ?? standIn
  }
  /** An environment that isn't set is the real one. */
  const hostsOf = (name: string, standIn: string) => {
    const prod = own(name, standIn)
    const [dev = prod, test = prod, staging = prod] = ['DEV', 'TEST', 'STAGING'].map(each => env[`${name}_${each}`])
    return { dev, test, staging, prod }
  }
  return {
    cloudHosts: hostsOf('VITE_CLOUD_HOST', localCloud),
    lookupHosts: hostsOf('VITE_LOOKUP_HOST', localCloud),
    mediaHosts: hostsOf('VITE_MEDIA_HOST', localMedia),
    /** The app's own address: links that its users share begin with it. */
    webHosts: hostsOf('VITE_WEB_HOST', localCloud),
    /** Where live views begin; "{region}" stands for the camera's. */
    signalingUrl: own('VITE_SIGNALING_URL', localCloud),
    /** Tells a phone its address on the internet. A camera on this machine is found without. */
    stunUrl: env.VITE_STUN_URL ?? '',
    /** Any address that always answers; only asked when the phone seems to be offline. */
    pingUrl: own('VITE_PING_URL', `${localCloud}/ping`),
    flagsUrl: own('VITE_FLAGS_URL', `${localCloud}/flags/api/v1/`),
    flagsKey: own('VITE_FLAGS_KEY', 'local-flags-environment'),
    /** Without it errors are only recorded in memory. */
    errorTrackingDsn: env.VITE_ERROR_TRACKING_DSN ?? '',
    /**
     * Signed links of the server lead to this storage host or its subdomains. Logs leave out their query. The page may
     * only send requests there if the build sets this, best as narrowly as the server's own storage allows.
     */
    signedStorageHost: own('VITE_SIGNED_STORAGE_HOST', 'amazonaws.com'),
    /** The service that brings notifications and messages; empty for none. */
    pushUrl: own('VITE_PUSH_URL', `${localCloud}/push`),
    /** With its public key browsers also take notifications while the app is closed. */
    pushKey: env.VITE_PUSH_KEY ?? '',
    /** How the phone knows this app; links may begin with it. */
    appId: env.VITE_APP_ID ?? 'com.quarrow.cam',
    /** Short links of the attribution service, which opens them itself. */
    attributionLinkHost: own('VITE_ATTRIBUTION_LINK_HOST', 'links.quarrow.example'),
    /** The sister brand's site, to which codes on some devices lead. */
    deviceCodeHost: own('VITE_DEVICE_CODE_HOST', 'brackenly.example'),
    storeUrl: env.VITE_STORE_URL ?? 'market://details?id=com.quarrow.cam',
    /** For people, where no store opens by itself. */
    storeWebUrl: own('VITE_STORE_WEB_URL', 'https://quarrow.example/app'),
    support: {
      us: {
        email: own('VITE_SUPPORT_EMAIL_US', 'support@quarrow.example'),
        phone: own('VITE_SUPPORT_PHONE_US', '800-555-0142'),
      },
      eu: {
        email: own('VITE_SUPPORT_EMAIL_EU', 'support.eu@quarrow.example'),
        phone: own('VITE_SUPPORT_PHONE_EU', '+49-30-555-0142'),
      },
    },
    /** The chat's own service. A build for the browser alone shows its key to everyone: let a relay hold it there. */
    supportChatUrl: own('VITE_SUPPORT_CHAT_URL', `${localCloud}/support`),
    supportChatKey: own('VITE_SUPPORT_CHAT_KEY', 'local-support-chat-key'),
    /** What users agree to when they pay. */
    termsUrls: {
      us: own('VITE_TERMS_URL_US', `${localCloud}/terms/us`),
      eu: own('VITE_TERMS_URL_EU', `${localCloud}/terms/eu`),
    },
    /** Questions that many have, and their answers. */
    helpUrl: own('VITE_HELP_URL', `${localCloud}/hc/en-us`),
    heatMapEmail: own('VITE_HEAT_MAP_EMAIL', 'heatmap@quarrow.example'),
    bugReportUrl: own('VITE_BUG_REPORT_URL', `${localCloud}/prod/bugreport`),
    bugReportKey: own('VITE_BUG_REPORT_KEY', 'local-bug-report-key-00001'),
    /** Where the e-mails for a new password come from. */
    resetSenderEmail: own('VITE_RESET_SENDER_EMAIL', 'no-reply@quarrow.example'),
    /** The services whose data lies on maps. */
    mapHosts: {
      maps: own('VITE_MAPS_HOST', `${localCloud}/maps`),
      land: own('VITE_LAND_HOST', `${localCloud}/land`),
      parcels: own('VITE_PARCELS_HOST', `${localCloud}/land`),
      contours: own('VITE_CONTOURS_HOST', `${localCloud}/land`),
      lidar: own('VITE_LIDAR_HOST', `${localCloud}/land`),
      satellite: own('VITE_SATELLITE_HOST', `${localCloud}/land`),
      weather: own('VITE_WEATHER_MAP_HOST', `${localCloud}/weather`),
    },
    mapLogoUrl: own('VITE_MAPS_LOGO', `${localCloud}/maps/logo.svg`),
    /** For tiles that the maps service draws as pictures. */
    mapRasterToken: env.VITE_MAPS_RASTER_TOKEN ?? '',
    mapBoxAccessToken: env.VITE_MAPBOX_TOKEN ?? '',
    mixPannelToken: env.VITE_ANALYTICS_TOKEN ?? '',
    aerisApiKey: env.VITE_WEATHER_MAP_KEY ?? '',
    weatherUrl: own('VITE_WEATHER_URL', `${localCloud}/weather-gateway`),
    weatherKey: own('VITE_WEATHER_KEY', 'local-weather-key'),
    /** The service that knows how deer move, or a relay that adds its key: what a page holds anybody can read. */
    forecastUrl: own('VITE_FORECAST_URL', `${localCloud}/deer-forecast`),
    forecastKey: own('VITE_FORECAST_KEY', 'local-forecast-key'),
    /** Where that service has an app of its own. */
    forecastPageUrl: own('VITE_FORECAST_PAGE_URL', 'https://forecast.example/app'),
    monthlySatelliteApiKey: env.VITE_SATELLITE_KEY ?? '',
    /**
     * Further hosts that the page may send requests to. The server names them only while the app runs: those of its
     * regions, its maps and the signaling of live views. As in `https://*.quarrow.example https://tiles.example`.
     */
    otherHosts: own('VITE_OTHER_HOSTS', ''),
  } as const
}

/**
 * Journeys run side by side, each with a cloud of its own, and tell the page where that is before the app loads. Only
 * what the build leaves to the local cloud goes there.
 */
const { localCloudOfPage } = globalThis as { localCloudOfPage?: LocalCloud }
const builtWith: Env = import.meta.env ?? {}

export const localCloudOf = (env: Env): LocalCloud => ({
  url: env.VITE_LOCAL_CLOUD ?? 'http://127.0.0.1:4401',
  mediaUrl: env.VITE_LOCAL_MEDIA ?? 'http://127.0.0.1:4402',
})

export const settings = readSettings(builtWith, localCloudOfPage ?? localCloudOf(builtWith))

/** What the log says that this build has. What users see of it, the remote flags decide. */
export const buildFeatures = {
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
