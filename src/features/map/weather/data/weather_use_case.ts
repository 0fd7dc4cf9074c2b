import { BehaviorSubject } from 'rxjs'
import { CloudProvider } from '../../../../cloud/cloud_provider'
import type { Operation } from '../../../../cloud/operation'
import {
  getDailyForecast,
  getHourlyForecast,
  getWeatherConditions,
  type WeatherGateway,
} from '../../../../cloud/operations/weather'
import { AppLogger } from '../../../../diagnostics/app_logger'
import { ageMs } from '../../../../kernel/clock'
import { AppFailure } from '../../../../kernel/failure'
import { inHome } from '../../../../kernel/scope'
import { failed, type Loadable, loading, ready, type Value } from '../../../../kernel/state'
import { isSameAs, type LocationCoordinates, metersBetween } from '../../../../models/location_coordinates'
import type {
  WeatherCurrentModel,
  WeatherPeriodHourlyModel,
  WeatherPeriodModel,
} from '../../../../models/weather/weather_models'
import { Choices } from '../../../../storage/choices'
import { type CameraTime, fromMillisecondsSinceEpoch, localDateTime } from '../../../../utils/camera_time'
import { weatherGateway } from './weather_gateway'

/** The weather of one place. */
export interface WeatherDataContainer {
  readonly point: LocationCoordinates
  readonly loadedAt: number
  readonly current: WeatherCurrentModel
  /** Today first. */
  readonly daily: readonly WeatherPeriodModel[]
  /** The hours of each day there. Today is the first also when none of its hours is left. */
  readonly hourlyByDay: readonly (readonly WeatherPeriodHourlyModel[])[]
}

interface Load {
  readonly point: LocationCoordinates
  readonly ended: Promise<void>
}

const allHours = 192
const forecastDays = 7
const freshMs = 10 * 60_000
/** The gateway's weather is no finer than this. */
const neighbourM = 3000
/** Known weather says something of places that are closer than that: 50 miles. */
export const sameWeatherM = 50 * 1609.344

/** The one way to the weather: of a moment, of the next hours, and all that is known of a place. */
export class WeatherUseCase {
  static readonly provided = inHome(get => new WeatherUseCase(get(CloudProvider), get(Choices)))

  readonly #byKey = new BehaviorSubject<ReadonlyMap<string, Loadable<WeatherDataContainer>>>(new Map())
  /** By what the caller calls the place, such as a device's id. Each has its own waiting and failing. */
  readonly weatherByKey: Value<ReadonlyMap<string, Loadable<WeatherDataContainer>>> = this.#byKey
  readonly #current = new BehaviorSubject<WeatherDataContainer | undefined>(undefined)
  /** Of the place that was asked for last. */
  readonly currentWeather: Value<WeatherDataContainer | undefined> = this.#current
  readonly #loads = new Map<string, Load>()

  constructor(
    private readonly cloud: Pick<CloudProvider, 'send'>,
    private readonly choices: Pick<Choices, 'of'>,
  ) {}

  /** The cloud may have told another address since the last question. */
  #ask<T>(question: (gateway: WeatherGateway) => Operation<T>): Promise<T> {
    return this.cloud.send(question(this.choices.of(weatherGateway).value))
  }

  /** What the weather was or is at a moment, in whole seconds; now without one. */
  getConditions(seconds: number | undefined, point: LocationCoordinates): Promise<WeatherCurrentModel> {
    return this.#ask(gateway => getWeatherConditions(gateway, point, seconds))
  }

  async getForecast(point: LocationCoordinates, hours = allHours): Promise<readonly WeatherPeriodHourlyModel[]> {
    return (await this.#ask(gateway => getHourlyForecast(gateway, point, hours))).periods
  }

  /** All or nothing. Only the first hour's change of pressure may be missing. */
  async loadWeather(point: LocationCoordinates): Promise<WeatherDataContainer> {
    return this.#withFirstChange(await this.#loadParts(point))
  }

  async #loadParts(point: LocationCoordinates): Promise<WeatherDataContainer> {
    const [current, daily, hours] = await Promise.all([
      this.getConditions(undefined, point),
      this.#ask(gateway => getDailyForecast(gateway, point, forecastDays)),
      this.getForecast(point),
    ])
    const hourlyByDay = groupByDay(withPressureChanges(hours))
    return { point, loadedAt: Date.now(), current, daily: daily.periods, hourlyByDay }
  }

  /** The forecast doesn't tell what was before its first hour. */
  async #withFirstChange(data: WeatherDataContainer): Promise<WeatherDataContainer> {
    const hours = data.hourlyByDay.flat()
    const [first] = hours
    if (first?.pressureIn === undefined) return data
    try {
      const seconds = Math.trunc(first.datetime.epochMs / 1000) - 3600
      const { pressureIN } = await this.getConditions(seconds, data.point)
      return { ...data, hourlyByDay: groupByDay(withPressureChanges(hours, pressureIN)) }
    } catch (error) {
      AppLogger.e('Error fetching previous hour pressure', error)
      return data
    }
  }

  /** Loads a place anew. Never fails: what went wrong stands with the place, beside what was known of it. */
  loadWeatherFor(key: string, point: LocationCoordinates): Promise<void> {
    const running = this.#loads.get(key)
    if (running && isSameAs(running.point, point)) return running.ended
    const load: Load = { point, ended: this.#load(key, point, () => this.#loads.get(key) === load) }
    this.#loads.set(key, load)
    return load.ended
  }

  async #load(key: string, point: LocationCoordinates, isLatest: () => boolean): Promise<void> {
    const former = this.#byKey.value.get(key)
    const known = former?.data && metersBetween(former.data.point, point) < sameWeatherM ? former : undefined
    this.#put(key, loading(known))
    try {
      const data = await this.#loadParts(point)
      if (!isLatest()) return
      this.#put(key, ready(data))
      this.#current.next(data)
      const whole = await this.#withFirstChange(data)
      if (isLatest()) this.#put(key, ready(whole))
    } catch (error) {
      // A neighbour's may have come to it meanwhile.
      if (isLatest()) this.#put(key, failed(AppFailure.from(error), this.#byKey.value.get(key)))
    } finally {
      if (isLatest()) this.#loads.delete(key)
    }
  }

  /** Asks only when nothing young enough is known of the place or its neighbourhood. */
  async wantWeatherFor(key: string, point: LocationCoordinates): Promise<void> {
    const isYoung = (weather: Loadable<WeatherDataContainer> | undefined) =>
      weather?.data && ageMs(weather.data.loadedAt) < freshMs && metersBetween(weather.data.point, point) < neighbourM
    const own = this.#byKey.value.get(key)
    const known = isYoung(own) ? own : [...this.#byKey.value.values()].find(isYoung)
    if (!known?.data) return this.loadWeatherFor(key, point)
    // Its own may be on its way anew, or have failed to come: that stays to be seen.
    if (known !== own) this.#put(key, ready(known.data))
    this.#current.next(known.data)
  }

  #put(key: string, weather: Loadable<WeatherDataContainer>): void {
    this.#byKey.next(new Map([...this.#byKey.value, [key, weather]]))
  }
}

/** `before` is the pressure of the hour before the first. */
export function withPressureChanges(
  hours: readonly WeatherPeriodHourlyModel[],
  before?: number,
): readonly WeatherPeriodHourlyModel[] {
  return hours.map((hour, index) => {
    const former = index === 0 ? before : hours[index - 1]?.pressureIn
    const isKnown = former !== undefined && hour.pressureIn !== undefined
    return isKnown ? { ...hour, pressureChange: (hour.pressureIn ?? 0) - former } : hour
  })
}

const dayOf = (time: CameraTime): string => Temporal.PlainDate.from(localDateTime(time)).toString()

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
