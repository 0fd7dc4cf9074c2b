import { useEffect, useMemo } from 'react'
import { clockOf } from '../../domain/devices/device_clock'
import { FeederProgramUseCase } from '../../domain/feeders/feeder_program_use_case'
import { FeedingDaysUseCase, keyOfDay } from '../../domain/feeders/feeding_days_use_case'
import { dotsOn, type FeederTimeSlotDot } from '../../domain/feeders/feeding_dots'
import { useInstance } from '../../kernel/page_context'
import { useValue } from '../../kernel/state'
import { useClock } from '../../kernel/use_clock'
import type { AppCameraModel } from '../../models/camera/app_camera_model'

/** The day that the feeder's own calendar shows. It goes on at the feeder's midnight. */
export function useFeederToday(feeder: AppCameraModel): Temporal.PlainDate {
  return useClock(() => clockOf(feeder).toPlainDate())
}

/** What a feeder's calendar shows on a day. Undefined while nobody knows. */
export type DotsOfDay = (day: Temporal.PlainDate) => readonly FeederTimeSlotDot[] | undefined

export function useFeedingDots(feeder: AppCameraModel, today: Temporal.PlainDate): DotsOfDay {
  const days = useInstance(FeedingDaysUseCase)
  const known = useValue(days.days)
  const { data: programs } = useValue(useInstance(FeederProgramUseCase).programs)
  useEffect(() => days.watch(), [days])
  const { cloudId } = feeder
  return useMemo(
    () => day => {
      const statuses = known.get(keyOfDay(cloudId, day))
      return programs && statuses && dotsOn(day, cloudId, today, programs, statuses)
    },
    [known, programs, cloudId, today],
  )
}
