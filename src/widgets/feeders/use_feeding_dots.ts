import { useEffect, useMemo } from 'react'
import { deviceTimeNow } from '../../domain/devices/device_clock'
import { FeederProgramUseCase } from '../../domain/feeders/feeder_program_use_case'
import { FeedingDaysUseCase, feedingDayKey } from '../../domain/feeders/feeding_days_use_case'
import { type FeederTimeSlotDot, feedingDotsOf } from '../../domain/feeders/feeding_dots'
import { useInstance } from '../../kernel/page_context'
import { useValue } from '../../kernel/state'
import { useClock } from '../../kernel/use_clock'
import type { AppCameraModel } from '../../models/camera/app_camera_model'

/** Today in the feeder's time zone. Updates at midnight. */
export function useFeederToday(feeder: AppCameraModel): Temporal.PlainDate {
  return useClock(() => deviceTimeNow(feeder).toPlainDate())
}

/**
 * Returns the dots that represent the feedings of a day in the feeder's calendar. Undefined while the feedings are
 * unknown.
 */
export type DotsOfDay = (day: Temporal.PlainDate) => readonly FeederTimeSlotDot[] | undefined

export function useFeedingDots(feeder: AppCameraModel, today: Temporal.PlainDate): DotsOfDay {
  const days = useInstance(FeedingDaysUseCase)
  const statusesByDay = useValue(days.days)
  const { data: programs } = useValue(useInstance(FeederProgramUseCase).programs)
  useEffect(() => days.watch(), [days])
  const { cloudId } = feeder
  return useMemo(
    () => day => {
      const statuses = statusesByDay.get(feedingDayKey(cloudId, day))
      return programs && statuses && feedingDotsOf(day, cloudId, today, programs, statuses)
    },
    [statusesByDay, programs, cloudId, today],
  )
}
