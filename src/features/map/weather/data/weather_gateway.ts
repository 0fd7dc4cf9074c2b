import * as z from 'zod/mini'
import { buildSettings } from '../../../../kernel/settings'
import { userChoice } from '../../../../storage/choices'

/**
 * URL and access key of the weather service. The server sends them after sign-in, together with those of all map
 * services. Until then, the values from the build settings are used.
 */
export const weatherGateway = userChoice('weatherGateway', z.object({ url: z.string(), key: z.string() }), {
  url: buildSettings.weatherUrl,
  key: buildSettings.weatherKey,
})
