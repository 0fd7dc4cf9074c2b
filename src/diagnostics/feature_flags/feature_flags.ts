/**
 * Lists the app's feature flags, each with the key that the flag service uses and the value that
 * applies without an answer. Code asks for a flag by its property name here, such as
 * `isOn('oldFileManagerApi')`, while responses contain its key, such as 'old_file_manager_api'.
 */
interface Flag {
  /**
   * Has to equal the name in the service's response exactly, or the sent value doesn't reach the
   * flag.
   */
  readonly key: string
  /** Used if the flag is neither stored on the phone nor sent by the service. */
  readonly byDefault: boolean
}

/**
 * The key can't be derived from the property name: `replaceDevice` has the key 'replace_a_device',
 * for example. `satisfies` checks the shape of each entry without widening the type, so the
 * property names stay known to the compiler.
 */
export const FeatureFlags = {
  gallery360Animation: { key: 'gallery_360_animation', byDefault: false },
  vovaririForecast: { key: 'vovariri_forecast', byDefault: true },
  heatMap: { key: 'heat_map', byDefault: true },
  userLog: { key: 'user_log', byDefault: false },
  cursorBasedGallery: { key: 'cursor_based_gallery', byDefault: false },
  oldFileManagerApi: { key: 'old_file_manager_api', byDefault: false },
  mapMarkers: { key: 'map_markers', byDefault: true },
  weatherWidgetOnMap: { key: 'weather_widget_on_map', byDefault: true },
  mapTools: { key: 'map_tools', byDefault: true },
  newMediaIndicatorSessionPersistence: { key: 'new_media_indicator_session_persistence', byDefault: false },
  newSubscriptionOnboardingFlow: { key: 'new_subscription_onboarding_flow', byDefault: false },
  settingsTransfer: { key: 'settings_transfer', byDefault: false },
  newOnboardingFlow: { key: 'new_onboarding_flow', byDefault: false },
  notificationSettings: { key: 'notification_settings', byDefault: false },
  cloudFrontShortenURL: { key: 'cloudfront_shorten_media_url', byDefault: false },
  sentry: { key: 'sentry', byDefault: false },
  sentryEventThrottle: { key: 'sentry_event_throttle', byDefault: true },
  mixpanel: { key: 'mixpanel', byDefault: true },
  supportChatbot: { key: 'support_chatbot', byDefault: false },
  replaceDevice: { key: 'replace_a_device', byDefault: false },
  supportChatDebugPanel: { key: 'support_chat_debug_panel', byDefault: false },
  sendBugReport: { key: 'send_bug_report', byDefault: false },
  cybersourceMigration: { key: 'cybersource_migration', byDefault: true },
  galleryCacheWithNewMediaBubble: { key: 'gallery_caching_with_new_media_bubble', byDefault: false },
  imageDebugOverlay: { key: 'image_debug_overlay', byDefault: false },
  aiIcon: { key: 'ai_icon_enabled', byDefault: false },
  savedFiltersEnabled: { key: 'saved_filters_enabled', byDefault: false },
  deerProfile: { key: 'deer_profile', byDefault: false },
  buckScoring: { key: 'buck_scoring', byDefault: false },
  monthlySatelliteMap: { key: 'monthly_satellite_map', byDefault: false },
  vat: { key: 'vat', byDefault: true },
  deletedMedia: { key: 'deleted_media', byDefault: false },
  onboardingCoachMarks: { key: 'onboarding_coach_marks', byDefault: false },
  liveviewReconnectStability: { key: 'liveview_reconnect_stability', byDefault: false },
  liveviewLogUpload: { key: 'liveview_log_upload', byDefault: false },
} as const satisfies Readonly<Record<string, Flag>>

/**
 * The union of the property names above. A new entry extends it automatically, and code that uses
 * a removed or misspelled name as this type no longer compiles.
 */
export type FeatureFlagName = keyof typeof FeatureFlags
