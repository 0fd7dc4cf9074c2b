import { filter, firstValueFrom, timeout } from 'rxjs'
import * as z from 'zod/mini'
import type { WeatherGateway } from '../../cloud/operations/weather'
import { settings } from '../../kernel/settings'
import { type Choices, userChoice } from '../../storage/choices'

/** The cloud tells it after signing in, with the addresses of all map services. */
export const weatherGateway = userChoice(
  'weatherGateway',
  z.nullable(z.object({ url: z.string(), key: z.string() })),
  settings.weatherUrl ? { url: settings.weatherUrl, key: settings.weatherKey } : null,
)

const patienceMs = 15_000

/** The address as it is now. Right after the first sign-in it is still on its way. */
export const gatewayOf = (choices: Pick<Choices, 'of'>): Promise<WeatherGateway> =>
  firstValueFrom(
    choices.of(weatherGateway).pipe(
      filter(gateway => gateway !== null),
      timeout(patienceMs),
    ),
  )
