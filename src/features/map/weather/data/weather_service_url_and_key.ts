import * as z from 'zod/mini'
import { appBuildTimeSettings } from '../../../../kernel/build_time_settings'
import { defineUserPreference } from '../../../../storage/preference_store'

/**
 * URL and access key of the weather service. The server sends them after sign-in, together with those of all map
 * services. Until then, the values from the build settings are used.
 */
export const weatherServiceUrlAndKey = defineUserPreference(
  'weatherGateway',
  z.object({ url: z.string(), key: z.string() }),
  {
    url: appBuildTimeSettings.weatherUrl,
    key: appBuildTimeSettings.weatherKey,
  },
)
