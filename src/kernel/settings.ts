/**
 * Everything that differs between builds: hosts, keys, addresses. A build sets them as VITE_ variables of its
 * environment or an `.env` file; unset ones lead to the local cloud.
 */
const env: Readonly<Record<string, string | undefined>> = import.meta.env ?? {}

/**
 * Journeys run side by side, each with a cloud of its own, and tell the page where that is before the app loads. Only
 * what the build leaves to the local cloud goes there.
 */
const { localCloudOfPage } = globalThis as { localCloudOfPage?: { readonly url: string; readonly mediaUrl: string } }

const localCloud = localCloudOfPage?.url ?? env.VITE_LOCAL_CLOUD ?? 'http://127.0.0.1:4401'
const localMedia = localCloudOfPage?.mediaUrl ?? env.VITE_LOCAL_MEDIA ?? 'http://127.0.0.1:4402'

export const settings = {
  cloudHosts: {
    dev: env.VITE_CLOUD_HOST_DEV ?? localCloud,
    test: env.VITE_CLOUD_HOST_TEST ?? localCloud,
    staging: env.VITE_CLOUD_HOST_STAGING ?? localCloud,
    prod: env.VITE_CLOUD_HOST ?? localCloud,
  },
  lookupHosts: {
    dev: env.VITE_LOOKUP_HOST_DEV ?? localCloud,
    test: env.VITE_LOOKUP_HOST_TEST ?? localCloud,
    staging: env.VITE_LOOKUP_HOST_STAGING ?? localCloud,
    prod: env.VITE_LOOKUP_HOST ?? localCloud,
  },
  mediaHosts: {
    dev: env.VITE_MEDIA_HOST_DEV ?? localMedia,
    test: env.VITE_MEDIA_HOST_TEST ?? localMedia,
    staging: env.VITE_MEDIA_HOST_STAGING ?? localMedia,
    prod: env.VITE_MEDIA_HOST ?? localMedia,
  },
  webHosts: {
    dev: env.VITE_WEB_HOST_DEV ?? localCloud,
    test: env.VITE_WEB_HOST_TEST ?? localCloud,
    staging: env.VITE_WEB_HOST_STAGING ?? localCloud,
    prod: env.VITE_WEB_HOST ?? localCloud,
  },
  /** Where live views begin; "{region}" stands for the camera's. */
  signalingUrl: env.VITE_SIGNALING_URL ?? localCloud,
  /** Tells a phone its address on the internet. A camera on this machine is found without. */
  stunUrl: env.VITE_STUN_URL ?? '',
  /** Any address that always answers; only asked when the phone seems to be offline. */
  pingUrl: env.VITE_PING_URL ?? `${localCloud}/ping`,
  flagsUrl: env.VITE_FLAGS_URL ?? `${localCloud}/flags/api/v1/`,
  flagsKey: env.VITE_FLAGS_KEY ?? 'local-flags-environment',
  /** Without it errors are only recorded in memory. */
  errorTrackingDsn: env.VITE_ERROR_TRACKING_DSN ?? '',
  /** Files of signed links on this storage host lose their query in logs. */
  signedStorageHost: env.VITE_SIGNED_STORAGE_HOST ?? 'amazonaws.com',
  /** The service that brings notifications and messages; empty for none. */
  pushUrl: env.VITE_PUSH_URL ?? `${localCloud}/push`,
  /** With its public key browsers also take notifications while the app is closed. */
  pushKey: env.VITE_PUSH_KEY ?? '',
  /** How the phone knows this app; links may begin with it. */
  appId: env.VITE_APP_ID ?? 'com.quarrow.cam',
  /** Short links of the attribution service, which opens them itself. */
  attributionLinkHost: env.VITE_ATTRIBUTION_LINK_HOST ?? 'links.quarrow.example',
  /** The sister brand's site, to which codes on some devices lead. */
  deviceCodeHost: env.VITE_DEVICE_CODE_HOST ?? 'brackenly.example',
  storeUrl: env.VITE_STORE_URL ?? 'market://details?id=com.quarrow.cam',
  /** For people, where no store opens by itself. */
  storeWebUrl: env.VITE_STORE_WEB_URL ?? 'https://quarrow.example/app',
  support: {
    us: {
      email: env.VITE_SUPPORT_EMAIL_US ?? 'support@quarrow.example',
      phone: env.VITE_SUPPORT_PHONE_US ?? '800-555-0142',
    },
    eu: {
      email: env.VITE_SUPPORT_EMAIL_EU ?? 'support.eu@quarrow.example',
      phone: env.VITE_SUPPORT_PHONE_EU ?? '+49-30-555-0142',
    },
  },
  /** The chat's own service. A build for the browser alone shows its key to everyone: let a relay hold it there. */
  supportChatUrl: env.VITE_SUPPORT_CHAT_URL ?? `${localCloud}/support`,
  supportChatKey: env.VITE_SUPPORT_CHAT_KEY ?? 'local-support-chat-key',
  /** What users agree to when they pay. */
  termsUrls: {
    us: env.VITE_TERMS_URL_US ?? `${localCloud}/terms/us`,
    eu: env.VITE_TERMS_URL_EU ?? `${localCloud}/terms/eu`,
  },
  /** Questions that many have, and their answers. */
  helpUrl: env.VITE_HELP_URL ?? `${localCloud}/hc/en-us`,
  heatMapEmail: env.VITE_HEAT_MAP_EMAIL ?? 'heatmap@quarrow.example',
  bugReportUrl: env.VITE_BUG_REPORT_URL ?? `${localCloud}/prod/bugreport`,
  bugReportKey: env.VITE_BUG_REPORT_KEY ?? 'local-bug-report-key-00001',
  /** Where the e-mails for a new password come from. */
  resetSenderEmail: env.VITE_RESET_SENDER_EMAIL ?? 'no-reply@quarrow.example',
  /** The services whose data lies on maps. */
  mapHosts: {
    maps: env.VITE_MAPS_HOST ?? `${localCloud}/maps`,
    land: env.VITE_LAND_HOST ?? `${localCloud}/land`,
    parcels: env.VITE_PARCELS_HOST ?? `${localCloud}/land`,
    contours: env.VITE_CONTOURS_HOST ?? `${localCloud}/land`,
    lidar: env.VITE_LIDAR_HOST ?? `${localCloud}/land`,
    satellite: env.VITE_SATELLITE_HOST ?? `${localCloud}/land`,
    weather: env.VITE_WEATHER_MAP_HOST ?? `${localCloud}/weather`,
  },
  mapLogoUrl: env.VITE_MAPS_LOGO ?? `${localCloud}/maps/logo.svg`,
  /** For tiles that the maps service draws as pictures. */
  mapRasterToken: env.VITE_MAPS_RASTER_TOKEN ?? '',
  mapBoxAccessToken: env.VITE_MAPBOX_TOKEN ?? '',
  mixPannelToken: env.VITE_ANALYTICS_TOKEN ?? '',
  aerisApiKey: env.VITE_WEATHER_MAP_KEY ?? '',
  weatherUrl: env.VITE_WEATHER_URL ?? `${localCloud}/weather-gateway`,
  weatherKey: env.VITE_WEATHER_KEY ?? 'local-weather-key',
  /** The service that knows how deer move, or a relay that adds its key: what a page holds anybody can read. */
  forecastUrl: env.VITE_FORECAST_URL ?? `${localCloud}/deer-forecast`,
  forecastKey: env.VITE_FORECAST_KEY ?? 'local-forecast-key',
  /** Where that service has an app of its own. */
  forecastPageUrl: env.VITE_FORECAST_PAGE_URL ?? 'https://forecast.example/app',
  monthlySatelliteApiKey: env.VITE_SATELLITE_KEY ?? '',
} as const

/** Features that a build leaves out altogether, whatever the remote flags say. */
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
