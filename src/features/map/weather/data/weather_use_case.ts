import { filter, Subject } from 'rxjs'
import type { ApiCall } from '../../../../cloud/api_call'
import {
  getDailyForecast,
  getHourlyForecast,
  getWeatherConditions,
  type WeatherGatewayConfig,
} from '../../../../cloud/api_calls/weather'
import { CloudProvider } from '../../../../cloud/cloud_provider'
import { AppLogger } from '../../../../diagnostics/app_logger'
import { getMillisecondsSince } from '../../../../kernel/clock'
import { provideWhileSignedIn } from '../../../../kernel/scope'
import { ServerData } from '../../../../kernel/server_data'
import { getDistanceInMeters, type LocationCoordinates } from '../../../../models/location_coordinates'
import type {
  WeatherCurrentModel,
  WeatherPeriodHourlyModel,
  WeatherPeriodModel,
} from '../../../../models/weather/weather_models'
import { PreferenceStore } from '../../../../storage/preference_store'
import { fromMillisecondsSinceEpoch, localDateTime, type TimeWithUtcOffset } from '../../../../utils/camera_time'
import { weatherServiceUrlAndKey } from './weather_service_url_and_key'

export interface WeatherDataContainer {
  readonly point: LocationCoordinates
  readonly loadedAt: number
  readonly current: WeatherCurrentModel
  /** The daily forecast, starting with today. */
  readonly daily: readonly WeatherPeriodModel[]
  /**
   * The hourly forecast by day, in the place's time zone. Today is always the first entry, even if none of its hours is
   * left.
   */
  readonly hourlyByDay: readonly (readonly WeatherPeriodHourlyModel[])[]
}

const maxHours = 192
const forecastDays = 7
const freshForMs = 10 * 60_000
/** Places that are closer together than this have the same weather in the weather service's data. */
const resolutionMeters = 3000
/** Within this distance (50 miles), the weather of another place can be shown until there is newer data. */
export const weatherReuseRadiusMeters = 50 * 1609.344
const reuseForMs = 31 * 60_000

/** Loads weather data: the conditions at a given time, the forecast for the next hours, or all data for a place. */
export class WeatherUseCase {
  static readonly provided = provideWhileSignedIn(get => new WeatherUseCase(get(CloudProvider), get(PreferenceStore)))

  /** The places whose weather was requested. */
  readonly #places: { readonly point: LocationCoordinates; readonly weather: ServerData<WeatherDataContainer> }[] = []
  /** Emits when the weather of a place has loaded. */
  readonly loads = new Subject<unknown>()

  constructor(
    private readonly cloud: Pick<CloudProvider, 'send'>,
    private readonly preferences: Pick<PreferenceStore, 'of'>,
  ) {}

  /** All weather data of a place. Shows `initial` until the data of a new place have loaded. */
  of(point: LocationCoordinates, initial?: WeatherDataContainer): ServerData<WeatherDataContainer> {
    const existing = findNearest(this.#places, point, resolutionMeters)
    if (existing) return existing.weather
    const weather: ServerData<WeatherDataContainer> = new ServerData(
      async signal => {
        const data = await this.#loadAll(point, signal)
        void this.#addFirstPressureChange(weather, data, signal)
        return data
      },
      { initial, freshForMs },
    )
    this.#places.push({ point, weather })
    weather.changes.pipe(filter(({ status }) => status === 'ready')).subscribe(this.loads)
    return weather
  }

  /** Returns the nearest weather within 50 miles that was loaded during the last half an hour. */
  findRecentNear(point: LocationCoordinates): WeatherDataContainer | undefined {
    const loaded = this.#places.flatMap(({ weather }) => weather.value.data ?? [])
    const recent = loaded.filter(({ loadedAt }) => getMillisecondsSince(loadedAt) < reuseForMs)
    return findNearest(recent, point, weatherReuseRadiusMeters)
  }

  /**
   * Loads the weather at a time, given in whole seconds since 1970. If `seconds` is undefined, loads the current
   * weather.
   */
  getConditions(
    seconds: number | undefined,
    point: LocationCoordinates,
    signal?: AbortSignal,
  ): Promise<WeatherCurrentModel> {
    return this.#request(gateway => getWeatherConditions(gateway, point, seconds), signal)
  }

  async getForecast(
    point: LocationCoordinates,
    hours: number,
    signal: AbortSignal,
  ): Promise<readonly WeatherPeriodHourlyModel[]> {
    return (await this.#request(gateway => getHourlyForecast(gateway, point, hours), signal)).periods
  }

  dispose(): void {
    for (const { weather } of this.#places) weather.dispose()
  }

  async #loadAll(point: LocationCoordinates, signal: AbortSignal): Promise<WeatherDataContainer> {
    const [current, daily, hours] = await Promise.all([
      this.getConditions(undefined, point, signal),
      this.#request(gateway => getDailyForecast(gateway, point, forecastDays), signal),
      this.getForecast(point, maxHours, signal),
    ])
    const hourlyByDay = groupByDay(addHourlyPressureChanges(hours))
    return { point, loadedAt: Date.now(), current, daily: daily.periods, hourlyByDay }
  }

  /**
   * Adds the first hour's pressure change. The forecast doesn't include the hour before, so this needs another request.
   * Meanwhile, the other data are already shown.
   */
  async #addFirstPressureChange(
    weather: ServerData<WeatherDataContainer>,
    data: WeatherDataContainer,
    signal: AbortSignal,
  ): Promise<void> {
    const hours = data.hourlyByDay.flat()
    const [first] = hours
    if (first?.pressureIn === undefined) return
    try {
      const seconds = Math.trunc(first.datetime.epochMs / 1000) - 3600
      const { pressureIN } = await this.getConditions(seconds, data.point, signal)
      signal.throwIfAborted()
      weather.set({ ...data, hourlyByDay: groupByDay(addHourlyPressureChanges(hours, pressureIN)) })
    } catch (error) {
      if (!signal.aborted) AppLogger.e('Error fetching previous hour pressure', error)
    }
  }

  /** Reads the service's URL before each request, since the server may have sent a new one. */
  #request<T>(createApiCall: (gateway: WeatherGatewayConfig) => ApiCall<T>, signal?: AbortSignal): Promise<T> {
    return this.cloud.send(createApiCall(this.preferences.of(weatherServiceUrlAndKey).value), { signal })
  }
}

function findNearest<T extends { readonly point: LocationCoordinates }>(
  places: readonly T[],
  point: LocationCoordinates,
  maxMeters: number,
): T | undefined {
  const distanceTo = (place: T) => getDistanceInMeters(point, place.point)
  const [nearest] = places.filter(place => distanceTo(place) <= maxMeters).sort((a, b) => distanceTo(a) - distanceTo(b))
  return nearest
}

/** Adds the pressure change since the previous hour. `before` is the pressure in the hour before the first one. */
export function addHourlyPressureChanges(
  hours: readonly WeatherPeriodHourlyModel[],
  before?: number,
): readonly WeatherPeriodHourlyModel[] {
  return hours.map((hour, index) => {
    const previous = index === 0 ? before : hours[index - 1]?.pressureIn
    const isKnown = previous !== undefined && hour.pressureIn !== undefined
    return isKnown ? { ...hour, pressureChange: (hour.pressureIn ?? 0) - previous } : hour
  })
}

const dayOf = (time: TimeWithUtcOffset): string => Temporal.PlainDate.from(localDateTime(time)).toString()

export function groupByDay(
  hours: readonly WeatherPeriodHourlyModel[],
): readonly (readonly WeatherPeriodHourlyModel[])[] {
  const { offsetMs } = hours[0]?.datetime ?? fromMillisecondsSinceEpoch(Date.now())
  const days = new Map<string, WeatherPeriodHourlyModel[]>([[dayOf({ epochMs: Date.now(), offsetMs }), []]])
  for (const hour of hours) {
    const date = dayOf(hour.datetime)
    const group = days.get(date) ?? []
    days.set(date, group)
    group.push(hour)
  }
  return [...days.values()]
}
