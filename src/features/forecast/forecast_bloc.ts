import { BehaviorSubject, combineLatest, distinctUntilChanged, map } from 'rxjs'
import * as z from 'zod/mini'
import { CloudProvider } from '../../cloud/cloud_provider'
import { getDeerForecast, setEstrousDate } from '../../cloud/operations/forecast'
import { AppLogger } from '../../diagnostics/app_logger'
import { clockOf, zoneOf } from '../../domain/devices/device_clock'
import { LocalCamerasUseCase } from '../../domain/devices/local_cameras_use_case'
import { ageMs } from '../../kernel/clock'
import { Disposables } from '../../kernel/disposables'
import { AppFailure } from '../../kernel/failure'
import { inHome } from '../../kernel/scope'
import { failed, isShallowEqual, type Loadable, loading, ready, type Value } from '../../kernel/state'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import { hasValidLocation } from '../../models/location_coordinates'
import { Choices, userChoice } from '../../storage/choices'
import { twoDigits } from '../../utils/date_formats'
import { canHaveForecast } from './forecast_cameras'
import { type ForecastDay, toForecast } from './forecast_model'

const forecastCamera = userChoice('forecast_camera', z.string(), '')

export interface ForecastCameras {
  /** Undefined until the phone knows the user's devices. */
  readonly offered: readonly AppCameraModel[] | undefined
  /** The one that the forecast is for. None as long as no camera has a place. */
  readonly selected: AppCameraModel | undefined
}

const freshForMs = 30 * 60_000

/** How deer are expected to move around the camera that the user has chosen last. */
export class ForecastBloc {
  static readonly provided = inHome(get => new ForecastBloc(get(CloudProvider), get(LocalCamerasUseCase), get(Choices)))

  readonly #cameras = new BehaviorSubject<ForecastCameras>({ offered: undefined, selected: undefined })
  readonly cameras: Value<ForecastCameras> = this.#cameras
  readonly #forecast = new BehaviorSubject<Loadable<readonly ForecastDay[]>>(loading())
  readonly forecast: Value<Loadable<readonly ForecastDay[]>> = this.#forecast
  readonly #opened = new Disposables()
  /** An answer counts only as long as its question is the latest. */
  #asking = new AbortController()
  #askedAt = Number.NEGATIVE_INFINITY
  #isWanted = false

  constructor(
    private readonly cloud: Pick<CloudProvider, 'send'>,
    private readonly local: Pick<LocalCamerasUseCase, 'cameras'>,
    private readonly choices: Pick<Choices, 'of' | 'set'>,
  ) {
    const records = combineLatest([local.cameras.records.pipe(), choices.of(forecastCamera).pipe()])
    this.#opened.add(
      records.subscribe(([devices, chosen]) => {
        const offered = devices?.filter(canHaveForecast)
        const placed = offered?.filter(hasValidLocation) ?? []
        this.#cameras.next({ offered, selected: placed.find(({ id }) => id === chosen) ?? placed[0] })
      }),
    )
    const questions = this.#cameras.pipe(
      map(({ selected }) => selected && questionOf(selected)),
      distinctUntilChanged((one, other) => isShallowEqual(one, other)),
    )
    let former: string | undefined
    this.#opened.add(
      questions.subscribe(question => {
        if (question?.id !== former) this.#forecast.next(loading())
        former = question?.id
        this.#askedAt = Number.NEGATIVE_INFINITY
        if (this.#isWanted) void this.reload()
      }),
    )
  }

  /** Somebody looks at it. */
  open(): void {
    this.#isWanted = true
    if (ageMs(this.#askedAt) > freshForMs) void this.reload()
  }

  choose({ id }: AppCameraModel): void {
    this.choices.set(forecastCamera, id)
  }

  async reload(): Promise<void> {
    const { selected } = this.#cameras.value
    this.#asking.abort()
    if (!selected) return
    this.#asking = new AbortController()
    const { signal } = this.#asking
    this.#askedAt = Date.now()
    this.#forecast.next(loading(this.#forecast.value))
    try {
      const days = await this.cloud.send(getDeerForecast(questionOf(selected)), { signal })
      if (!signal.aborted) this.#forecast.next(ready(toForecast(days, zoneOf(selected))))
    } catch (error) {
      if (signal.aborted) return
      this.#askedAt = Number.NEGATIVE_INFINITY
      AppLogger.w(`Vovariri: no forecast: ${error}`)
      this.#forecast.next(failed(AppFailure.from(error), this.#forecast.value))
    }
  }

  /** Counts once the cloud has it. The forecast follows by itself. */
  async saveEstrusDate(camera: AppCameraModel, { month, day }: Temporal.PlainDate): Promise<void> {
    const former = estrusDateOf(camera)
    if (former?.month === month && former.day === day) return
    await this.cloud.send(setEstrousDate(camera.id, { month, day }))
    this.local.cameras.change(camera.id, () => ({ estrousDate: `${twoDigits(month)}-${twoDigits(day)}` }))
  }

  dispose(): void {
    this.#opened.dispose()
    this.#asking.abort()
    this.#cameras.complete()
    this.#forecast.complete()
  }
}

const dayOfYear = /^(?:\d{4}-)?(\d\d)-(\d\d)/

/** Nothing where nobody has set one. In a year without a 29 February it's the day before. */
export function estrusDateOf(camera: AppCameraModel): Temporal.PlainDate | undefined {
  const [, month, day] = dayOfYear.exec(camera.estrousDate ?? '')?.map(Number) ?? []
  const isDay = month && day && month <= 12 && day <= 31
  return isDay ? Temporal.PlainDate.from({ year: clockOf(camera).year, month, day }) : undefined
}

function questionOf({ id, lat = 0, lon = 0, estrousDate = '' }: AppCameraModel) {
  const [, month, day] = dayOfYear.exec(estrousDate) ?? []
  return { id, lat, lon, estrousDate: month && day ? `${month}-${day}` : undefined }
}
