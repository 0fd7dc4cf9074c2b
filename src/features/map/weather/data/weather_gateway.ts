import * as z from 'zod/mini'
import { settings } from '../../../../kernel/settings'
import { userChoice } from '../../../../storage/choices'

/** The cloud tells it after signing in, with the addresses of all map services. Until then the build's own counts. */
export const weatherGateway = userChoice('weatherGateway', z.object({ url: z.string(), key: z.string() }), {
  url: settings.weatherUrl,
  key: settings.weatherKey,
})
