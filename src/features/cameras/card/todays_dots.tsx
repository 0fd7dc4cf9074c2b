import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import { FeederDotsWidget } from '../../../widgets/feeders/feeder_day'
import { useFeederToday, useFeedingDots } from '../../../widgets/feeders/use_feeding_dots'

/** What feeds today, for where there is no room for the week. */
export function TodaysDots({ feeder }: { readonly feeder: AppCameraModel }) {
  const today = useFeederToday(feeder)
  return <FeederDotsWidget dots={useFeedingDots(feeder, today)(today)} size="large" />
}
