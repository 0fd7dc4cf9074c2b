import * as z from 'zod/mini'
import type { LocationCoordinates } from '../../models/location_coordinates'
import { WeatherCurrentModel, WeatherDailyModel, WeatherHourlyModel } from '../../models/weather/weather_models'
import { operation } from '../operation'

// The weather gateway speaks GraphQL. Each answer is either what was asked for or an error of a type that only the
// gateway knows by name, so nothing but the wanted type is selected.

/** Where the gateway is and the key that opens it, as the cloud tells them. */
export interface WeatherGateway {
  readonly url: string
  readonly key: string
}

const location = 'location { __typename lat lon timezone country state city }'
const peaks = ['amMinor', 'pmMinor', 'amMajor', 'pmMajor'].flatMap(each => [`${each}L`, `${each}U`])
const snake = (name: string) => name.replace(/([a-z])([A-Z]+)/g, (_, end, start) => `${end}_${start.toLowerCase()}`)
/** Asks for "temp_f" as "tempF". */
const fields = (names: string) =>
  names.replace(/\w+/g, name => (snake(name) === name ? name : `${name}: ${snake(name)}`))
const sunmoon = `sunmoon { __typename ${fields(
  'sunrise sunset moonrise moonset moonOverhead moonUnderfoot moonPhase moonIllumination moonAge',
)} peakActivity: peak_activity { __typename ${fields(peaks.join(' '))} } }`

interface Question<T> {
  readonly operationName: string
  /** Of the answer. */
  readonly alias: string
  readonly type: string
  /** The third variable, with its type and the name of its argument. */
  readonly third: readonly [name: string, type: string, argument: string]
  readonly selection: string
  readonly model: z.ZodMiniType<T>
  /** What came counts, although something else went wrong. */
  readonly toleratesErrors?: boolean
}

const none = z.optional(z.nullable(z.array(z.unknown()).check(z.maxLength(0))))

const ask =
  <T>({ operationName, alias, type, third, selection, model, toleratesErrors = false }: Question<T>) =>
  ({ url, key }: WeatherGateway, { lat, lon }: LocationCoordinates, value?: number) => {
    const [name, kind, argument] = third
    const root = `${alias}: ${snake(alias)}(lat: $latitude, lon: $longitude, ${argument}: $${name}, feature: RZ_WEATHER_VIEW_MOBILE)`
    const Answer = z.intersection(z.object({ __typename: z.literal(type) }), model)
    return operation('POST', '/api', {
      host: { baseUrl: () => url },
      headers: { 'x-api-key': key },
      isQuestion: true,
      body: {
        operationName,
        query: `query ${operationName}($latitude: Float!, $longitude: Float!, $${name}: ${kind}) { __typename ${root} { __typename ... on ${type} { ${selection} } } }`,
        variables: { latitude: lat, longitude: lon, ...(value !== undefined && { [name]: value }) },
      },
      answer: z.pipe(
        z.object({ errors: toleratesErrors ? z.optional(z.unknown()) : none, data: z.object({ [alias]: Answer }) }),
        z.transform(({ data }): T => data[alias] as T),
      ),
    })
  }

/** At a moment in seconds, or now. */
export const getWeatherConditions = ask({
  operationName: 'WeatherConditionsQuery',
  alias: 'weatherConditions',
  type: 'WeatherConditionsResponse',
  third: ['timestamp', 'Float', 'ts'],
  selection: `${location} timestamp datetime ${fields(
    'tempF feelsLikeF windDirDeg windDir windSpeedMI windGustMI visibilityMI cloudCov humidity pressureIN pressureMB',
  )} precipitationIN: precip_in uvi summary icon ${sunmoon}`,
  model: WeatherCurrentModel,
})

export const getHourlyForecast = ask({
  operationName: 'HourlyForecastQuery',
  alias: 'hourlyForecast',
  type: 'HourlyForecastResponse',
  third: ['hours', 'Int!', 'hours'],
  selection: `${location} periods { __typename timestamp datetime ${fields(
    'tempF feelsLikeF windDirDeg windDir windSpeedMi windGustMi visibilityMi cloudCov humidity pressureIn pressureMb',
  )} pop ${fields('precipIn')} uvi summary icon ${fields('snowIn')} }`,
  model: WeatherHourlyModel,
  toleratesErrors: true,
})

export const getDailyForecast = ask({
  operationName: 'DailyForecastQuery',
  alias: 'dailyForecast',
  type: 'DailyForecastResponse',
  third: ['days', 'Int!', 'days'],
  selection: `${location} periods { __typename timestamp datetime ${fields(
    'maxTempF minTempF windDirDeg windDir windSpeedMI windGustMI',
  )} pop ${fields('precipIN')} summary icon ${sunmoon} }`,
  model: WeatherDailyModel,
})
