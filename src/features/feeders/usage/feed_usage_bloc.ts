import { getFeedDaysLeft, getFeedUsage } from '../../../cloud/api_calls/feeding'
import { CloudProvider } from '../../../cloud/cloud_provider'
import { CamerasUseCase } from '../../../domain/devices/cameras_use_case'
import { getCurrentDeviceTime, getDeviceTimeZone } from '../../../domain/devices/device_clock'
import { getFeederRequestErrorCode } from '../../../domain/feeders/feeder_errors'
import { DisposableResources } from '../../../kernel/disposables'
import { AppFailure } from '../../../kernel/failure'
import type { DependencyGetter } from '../../../kernel/scope'
import { ServerData } from '../../../kernel/server_data'
import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import { earliestPossibleDeviceSetupDate, getDeviceSetupDate } from '../../../models/camera/device_setup_date'
import { getStartOfDayInTimeZone } from '../../../utils/camera_time'
import { CalendarBloc } from '../../../widgets/charts/calendar_bloc'
import { calculateFeedUsage, type FeedUsage, feedUsagePeriodApiValues } from './feed_usage'

/** Loads how much a feeder has dispensed in each period, and the days until its hopper is empty. */
export class FeedUsageBloc {
  static readonly make = (feeder: AppCameraModel) => (get: DependencyGetter) =>
    new FeedUsageBloc(feeder, get(CloudProvider), get(CamerasUseCase))

  readonly usage: CalendarBloc<FeedUsage>
  readonly daysLeft = new ServerData(signal => this.#fetchDaysLeft(signal))
  readonly #disposables = new DisposableResources()

  constructor(
    readonly feeder: AppCameraModel,
    private readonly cloud: Pick<CloudProvider, 'send'>,
    private readonly cameras: Pick<CamerasUseCase, 'loadOnboardingDate'>,
  ) {
    const today = () => getCurrentDeviceTime(feeder).toPlainDate()
    this.usage = new CalendarBloc(
      async ({ start }, type, signal) => {
        const midnight = getStartOfDayInTimeZone(getDeviceTimeZone(feeder), start)
        const response = await cloud.send(getFeedUsage(feeder.cloudId, feedUsagePeriodApiValues[type], midnight), {
          signal,
        })
        return calculateFeedUsage(type, start, response.feedUsages)
      },
      getDeviceSetupDate(feeder) ?? earliestPossibleDeviceSetupDate,
      // Start with a week: the chart of a single day has only one or two bars, and none before the first feeding.
      'week',
      { today },
    )
    this.#disposables.add(this.usage)
    this.#disposables.add(this.daysLeft)
  }

  async loadFirstDay(): Promise<void> {
    const first = getDeviceSetupDate({ onboardingDate: await this.cameras.loadOnboardingDate(this.feeder) })
    if (first && !this.#disposables.isClosed) this.usage.setFirstDay(first)
  }

  dispose(): void {
    this.#disposables.dispose()
  }

  async #fetchDaysLeft(signal: AbortSignal): Promise<number | 'noProgram'> {
    try {
      const { daysLeft } = await this.cloud.send(getFeedDaysLeft(this.feeder.cloudId), { signal })
      return daysLeft < 0 ? 'noProgram' : daysLeft
    } catch (error) {
      if (getFeederRequestErrorCode(AppFailure.from(error)) === 'FeederProgramTimeSlotDoesntExist') return 'noProgram'
      throw error
    }
  }
}
