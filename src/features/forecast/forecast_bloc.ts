import { BehaviorSubject, combineLatest, type Subscription } from 'rxjs'
import * as z from 'zod/mini'
import { getDeerActivityForecast, setEstrousDate } from '../../cloud/api_calls/deer_activity_forecast'
import { CloudProvider } from '../../cloud/cloud_provider'
import { AppLogger } from '../../diagnostics/app_logger'
import { getCurrentDeviceTime, getDeviceTimeZone } from '../../domain/devices/device_clock'
import { LocalCamerasUseCase } from '../../domain/devices/stored_on_phone/local_cameras_use_case'
import { provideWhileSignedIn } from '../../kernel/scope'
import { ServerDataByKey } from '../../kernel/server_data_by_key'
import type { ObservableValue } from '../../kernel/state'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import { hasValidLocation } from '../../models/location_coordinates'
import { defineUserPreference, PreferenceStore } from '../../storage/preference_store'
import { padToTwoDigits } from '../../utils/date_formats'
import { createForecastDays, type ForecastDay } from './deer_activity_forecast_model'
import { canDeviceHaveForecast } from './forecast_cameras'

const forecastCamera = defineUserPreference('forecast_camera', z.string(), '')

interface ForecastCameras {
  /** Cameras that can have a forecast. Undefined until the user's devices are loaded. */
  readonly offered: readonly AppCameraModel[] | undefined
  /** The camera whose forecast is shown. Undefined if no camera has a location. */
  readonly selected: AppCameraModel | undefined
}

const freshForMs = 30 * 60_000

/** Loads the forecast of deer movement for the camera that the user has chosen last. */
export class DeerMovementForecastBloc {
  static readonly provided = provideWhileSignedIn(
    get => new DeerMovementForecastBloc(get(CloudProvider), get(LocalCamerasUseCase), get(PreferenceStore)),
  )

  readonly #cameras = new BehaviorSubject<ForecastCameras>({ offered: undefined, selected: undefined })
  readonly cameras: ObservableValue<ForecastCameras> = this.#cameras
  /** The forecast for each camera. A change of its location or of the rut's peak date leads to a new forecast. */
  readonly forecasts = new ServerDataByKey<AppCameraModel, readonly ForecastDay[]>(
    async (camera, signal) => {
      const days = await this.cloud.send(getDeerActivityForecast(parametersOf(camera)), { signal })
      return createForecastDays(days, getDeviceTimeZone(camera))
    },
    camera => JSON.stringify([parametersOf(camera), camera.timezone]),
    { freshForMs, onError: failure => AppLogger.w(`Vovariri: loading the forecast failed: ${failure}`) },
  )
  readonly #records: Subscription

  constructor(
    private readonly cloud: Pick<CloudProvider, 'send'>,
    private readonly devices: Pick<LocalCamerasUseCase, 'cameras'>,
    private readonly preferences: Pick<PreferenceStore, 'of' | 'set'>,
  ) {
    const records = combineLatest([devices.cameras.records.pipe(), preferences.of(forecastCamera).pipe()])
    this.#records = records.subscribe(([devices, chosen]) => {
      const offered = devices?.filter(canDeviceHaveForecast)
      const withLocation = offered?.filter(hasValidLocation) ?? []
      const selected = withLocation.find(({ id }) => id === chosen) ?? withLocation[0]
      const previous = this.#cameras.value.selected
      if (selected && selected.id === previous?.id) this.#keepUntilLoaded(previous, selected)
      this.#cameras.next({ offered, selected })
    })
  }

  choose({ id }: AppCameraModel): void {
    this.preferences.set(forecastCamera, id)
  }

  /** Saves the date on which the rut (the deer's mating season) peaks. The page then loads the forecast for this date. */
  async saveEstrusDate(camera: AppCameraModel, { month, day }: Temporal.PlainDate): Promise<void> {
    const previous = getDeerEstrusDate(camera)
    if (previous?.month === month && previous.day === day) return
    await this.cloud.send(setEstrousDate(camera.id, { month, day }))
    this.devices.cameras.change(camera.id, () => ({ estrousDate: `${padToTwoDigits(month)}-${padToTwoDigits(day)}` }))
  }

  dispose(): void {
    this.#records.unsubscribe()
    this.forecasts.dispose()
  }

  /** Shows a camera's previous forecast until that for its new location or peak date has loaded. */
  #keepUntilLoaded(previous: AppCameraModel, current: AppCameraModel): void {
    const forecast = this.forecasts.of(current)
    const { data } = this.forecasts.of(previous).value
    if (!data || forecast.value.data) return
    forecast.set(data)
    forecast.outdate()
  }
}

const dayOfYear = /^(?:\d{4}-)?(\d\d)-(\d\d)/

/**
 * Returns the date on which the rut (the deer's mating season) peaks in the current year. Undefined if it isn't set.
 * February 29 becomes February 28 if necessary.
 */
export function getDeerEstrusDate(camera: AppCameraModel): Temporal.PlainDate | undefined {
  const [, month, day] = dayOfYear.exec(camera.estrousDate ?? '')?.map(Number) ?? []
  const isDay = month && day && month <= 12 && day <= 31
  return isDay ? Temporal.PlainDate.from({ year: getCurrentDeviceTime(camera).year, month, day }) : undefined
}

function parametersOf({ id, lat = 0, lon = 0, estrousDate = '' }: AppCameraModel) {
  const [, month, day] = dayOfYear.exec(estrousDate) ?? []
  return { id, lat, lon, estrousDate: month && day ? `${month}-${day}` : undefined }
}
