import * as z from 'zod/mini'
import { buildSettings } from '../../../../kernel/settings'
import { userChoice } from '../../../../storage/choices'

/**
 * URL and key of the weather service. The server sends them after sign-in, with those of all map services. Until then, this
 * is the default of the build.
 */
export const weatherGateway = userChoice('weatherGateway', z.object({ url: z.string(), key: z.string() }), {
  url: buildSettings.weatherUrl,
  key: buildSettings.weatherKey,
})
