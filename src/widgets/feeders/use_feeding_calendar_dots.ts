import { useEffect, useMemo } from 'react'
import { useServerDataUpdates } from '../../cloud/use_server_data'
import { getCurrentDeviceTime } from '../../domain/devices/device_clock'
import { FeederProgramUseCase } from '../../domain/feeders/feeder_program_use_case'
import { type FeederTimeSlotDot, getCalendarFeedingDots } from '../../domain/feeders/feeding_calendar_dots'
import { FeedingCalendarUseCase, getFeederAndDateKey } from '../../domain/feeders/feeding_calendar_use_case'
import { useDependency } from '../../kernel/page_context'
import { useObservableValue } from '../../kernel/state'
import { useTimeDependentValue } from '../../kernel/use_time_dependent_value'
import type { AppCameraModel } from '../../models/camera/app_camera_model'

/** Today in the feeder's time zone. Updates at midnight. */
export function useTodayInFeederTimeZone(feeder: AppCameraModel): Temporal.PlainDate {
  return useTimeDependentValue(() => getCurrentDeviceTime(feeder).toPlainDate())
}

/**
 * Returns the dots that represent the feedings of a day in the feeder's calendar. Undefined while the feedings are
 * unknown.
 */
export type FeedingCalendarDotsGetter = (day: Temporal.PlainDate) => readonly FeederTimeSlotDot[] | undefined

export function useFeedingCalendarDots(feeder: AppCameraModel, today: Temporal.PlainDate): FeedingCalendarDotsGetter {
  const days = useDependency(FeedingCalendarUseCase)
  const statusesByDay = useObservableValue(days.days)
  const { request, programs: stored } = useDependency(FeederProgramUseCase)
  const programs = useObservableValue(stored)
  useServerDataUpdates(request)
  useServerDataUpdates(useObservableValue(days.requests).of('thisWeek'))
  useEffect(() => days.poll(), [days])
  const { cloudId } = feeder
  return useMemo(
    () => day => {
      const statuses = statusesByDay.get(getFeederAndDateKey(cloudId, day))
      return programs && statuses && getCalendarFeedingDots(day, cloudId, today, programs, statuses)
    },
    [statusesByDay, programs, cloudId, today],
  )
}
