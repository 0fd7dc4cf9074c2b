import { useRouter } from '../../../kernel/page_context'
import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import { FeederWeekCalendarWidget } from '../../../widgets/feeders/feeder_week_calendar_widget'
import { feedingPlannerRoute } from '../feeders_routes'

/** Calendar of the feeder's current week, for its card in the list of devices. A tap opens the planner. */
export function FeedingWeekCalendar({ camera }: { readonly camera: AppCameraModel }) {
  const router = useRouter()
  return <FeederWeekCalendarWidget camera={camera} onOpen={() => void router.push(feedingPlannerRoute, { camera })} />
}
