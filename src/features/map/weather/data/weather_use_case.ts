import { BehaviorSubject } from 'rxjs'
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
import { AppFailure } from '../../../../kernel/failure'
import { provideWhileSignedIn } from '../../../../kernel/scope'
import {
  createLoadedState,
  createLoadFailedState,
  createLoadingState,
  type Loadable,
  type ObservableValue,
} from '../../../../kernel/state'
import { getDistanceInMeters, isSameAs, type LocationCoordinates } from '../../../../models/location_coordinates'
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

interface Load {
  readonly point: LocationCoordinates
  readonly ended: Promise<void>
}

const maxHours = 192
const forecastDays = 7
const maxAgeMs = 10 * 60_000
/** Places that are closer together than this have the same weather in the weather service's data. */
const resolutionM = 3000
/** Within this distance (50 miles), the weather of another place can be shown until there is newer data. */
export const weatherReuseRadiusMeters = 50 * 1609.344

/** Loads weather data: the conditions at a given time, the forecast for the next hours, or all data for a place. */
export class WeatherUseCase {
  static readonly provided = provideWhileSignedIn(get => new WeatherUseCase(get(CloudProvider), get(PreferenceStore)))

  readonly #byKey = new BehaviorSubject<ReadonlyMap<string, Loadable<WeatherDataContainer>>>(new Map())
  /**
   * Weather by a key that the caller chooses, such as a device's ID. Each entry has its own loading state and error.
   */
  readonly weatherByKey: ObservableValue<ReadonlyMap<string, Loadable<WeatherDataContainer>>> = this.#byKey
  readonly #current = new BehaviorSubject<WeatherDataContainer | undefined>(undefined)
  /** The weather of the place that was requested last. */
  readonly currentWeather: ObservableValue<WeatherDataContainer | undefined> = this.#current
  readonly #loads = new Map<string, Load>()

  constructor(
    private readonly cloud: Pick<CloudProvider, 'send'>,
    private readonly preferences: Pick<PreferenceStore, 'of'>,
  ) {}

  /** Reads the service's URL before each request, since the server may have sent a new one. */
  #request<T>(createApiCall: (gateway: WeatherGatewayConfig) => ApiCall<T>): Promise<T> {
    return this.cloud.send(createApiCall(this.preferences.of(weatherServiceUrlAndKey).value))
  }

  /**
   * Loads the weather at a time, given in whole seconds since 1970. If `seconds` is undefined, loads the current
   * weather.
   */
  getConditions(seconds: number | undefined, point: LocationCoordinates): Promise<WeatherCurrentModel> {
    return this.#request(gateway => getWeatherConditions(gateway, point, seconds))
  }

  async getForecast(point: LocationCoordinates, hours = maxHours): Promise<readonly WeatherPeriodHourlyModel[]> {
    return (await this.#request(gateway => getHourlyForecast(gateway, point, hours))).periods
  }

  /**
   * Loads all weather data of a place. Rejects if any of it is missing, except for the first hour's pressure change.
   */
  async loadWeather(point: LocationCoordinates): Promise<WeatherDataContainer> {
    return this.#withFirstPressureChange(await this.#loadParts(point))
  }

  async #loadParts(point: LocationCoordinates): Promise<WeatherDataContainer> {
    const [current, daily, hours] = await Promise.all([
      this.getConditions(undefined, point),
      this.#request(gateway => getDailyForecast(gateway, point, forecastDays)),
      this.getForecast(point),
    ])
    const hourlyByDay = groupByDay(addHourlyPressureChanges(hours))
    return { point, loadedAt: Date.now(), current, daily: daily.periods, hourlyByDay }
  }

  /**
   * Adds the first hour's pressure change. The forecast doesn't include the hour before, so this needs another request.
   */
  async #withFirstPressureChange(data: WeatherDataContainer): Promise<WeatherDataContainer> {
    const hours = data.hourlyByDay.flat()
    const [first] = hours
    if (first?.pressureIn === undefined) return data
    try {
      const seconds = Math.trunc(first.datetime.epochMs / 1000) - 3600
      const { pressureIN } = await this.getConditions(seconds, data.point)
      return { ...data, hourlyByDay: groupByDay(addHourlyPressureChanges(hours, pressureIN)) }
    } catch (error) {
      AppLogger.e('Error fetching previous hour pressure', error)
      return data
    }
  }

  /** Reloads the weather of a place. Never rejects: an error is stored in `weatherByKey`, with the previous weather. */
  loadWeatherFor(key: string, point: LocationCoordinates): Promise<void> {
    const running = this.#loads.get(key)
    if (running && isSameAs(running.point, point)) return running.ended
    const load: Load = { point, ended: this.#load(key, point, () => this.#loads.get(key) === load) }
    this.#loads.set(key, load)
    return load.ended
  }

  async #load(key: string, point: LocationCoordinates, isLatest: () => boolean): Promise<void> {
    const previous = this.#byKey.value.get(key)
    const shown =
      previous?.data && getDistanceInMeters(previous.data.point, point) < weatherReuseRadiusMeters
        ? previous
        : undefined
    this.#put(key, createLoadingState(shown))
    try {
      const data = await this.#loadParts(point)
      if (!isLatest()) return
      this.#put(key, createLoadedState(data))
      this.#current.next(data)
      const complete = await this.#withFirstPressureChange(data)
      if (isLatest()) this.#put(key, createLoadedState(complete))
    } catch (error) {
      // Pass the weather that is stored now, not `previous`: `ensureWeatherFor` may have stored the weather of a
      // nearby place in the meantime.
      if (isLatest()) this.#put(key, createLoadFailedState(AppFailure.from(error), this.#byKey.value.get(key)))
    } finally {
      if (isLatest()) this.#loads.delete(key)
    }
  }

  /** Loads the weather of a place, unless recent data for it or a nearby place is cached. */
  async ensureWeatherFor(key: string, point: LocationCoordinates): Promise<void> {
    const isRecent = (weather: Loadable<WeatherDataContainer> | undefined) =>
      weather?.data &&
      getMillisecondsSince(weather.data.loadedAt) < maxAgeMs &&
      getDistanceInMeters(weather.data.point, point) < resolutionM
    const own = this.#byKey.value.get(key)
    const recent = isRecent(own) ? own : [...this.#byKey.value.values()].find(isRecent)
    if (!recent?.data) return this.loadWeatherFor(key, point)
    // If the weather comes from a nearby place, store it for this place, too. Otherwise leave this place's entry
    // unchanged, with its loading state and error.
    if (recent !== own) this.#put(key, createLoadedState(recent.data))
    this.#current.next(recent.data)
  }

  #put(key: string, weather: Loadable<WeatherDataContainer>): void {
    this.#byKey.next(new Map([...this.#byKey.value, [key, weather]]))
  }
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
