import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import { FeederDotsWidget } from '../../../widgets/feeders/feeding_dots_of_day'
import { useFeedingCalendarDots, useTodayInFeederTimeZone } from '../../../widgets/feeders/use_feeding_calendar_dots'

/** Shows today's feedings as dots, for places without room for the whole week. */
export function TodaysFeedingDots({ feeder }: { readonly feeder: AppCameraModel }) {
  const today = useTodayInFeederTimeZone(feeder)
  return <FeederDotsWidget dots={useFeedingCalendarDots(feeder, today)(today)} size="large" feeder={feeder.name} />
}
