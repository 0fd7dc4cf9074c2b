import type { DeviceCardButtonOrNotice, DeviceCardState } from '../../domain/home/device_card_button_or_notice'
import { Router } from '../../kernel/router'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import {
  canRequestFeeding,
  hasFeedingPlanner,
  isHopperEmpty,
  needsFirstCalibration,
} from '../../models/camera/feeder_request_rules'
import {
  CalibrateHopperButton,
  FeedNowButton,
  FeedUsageButton,
  RefillHopperButton,
  UpdateFirmwareButton,
} from './card/feeder_buttons'
import { feederCardTexts as texts } from './card/feeder_card_texts'
import { FeedingWeekCalendar } from './card/feeding_week_calendar'
import { feedingPlannerRoute } from './feeders_routes'

/** Whether the feeder is activated and, as far as known, has a plan and is calibrated. */
const isReady = (camera: AppCameraModel): boolean => hasFeedingPlanner(camera) && camera.isCalibrated !== false

/**
 * Whether to offer the calibration. If there is a firmware update, it has to be installed first, since the new version
 * may measure differently.
 */
const needsCalibration = (camera: AppCameraModel, { events }: DeviceCardState): boolean =>
  needsFirstCalibration(camera) && !events.includes('newFW') && !events.includes('pendingFW')

const needsUpdate = (camera: AppCameraModel, { events }: DeviceCardState): boolean =>
  needsFirstCalibration(camera) && events.includes('newFW') && !events.includes('pendingFW')

export const deviceCardButtonsAndNotices: readonly DeviceCardButtonOrNotice[] = [
  {
    place: 'below',
    key: 'week',
    // Cards with large photos have room for the calendar of the current week. Compact cards show the calendar only
    // while they are expanded.
    isShown: (camera, { view, isOpen }) => isReady(camera) && (view === 'item' || isOpen),
    heightRem: 4.75,
    Content: FeedingWeekCalendar,
  },
  {
    place: 'action',
    key: 'feedNow',
    rank: 'first',
    isShown: (camera, { events }) => canRequestFeeding(camera) && !isHopperEmpty(camera, events),
    Content: FeedNowButton,
  },
  { place: 'action', key: 'refill', rank: 'first', isShown: canRequestFeeding, Content: RefillHopperButton },
  { place: 'action', key: 'usage', rank: 'usual', isShown: isReady, Content: FeedUsageButton },
  { place: 'button', key: 'calibrate', isShown: needsCalibration, Content: CalibrateHopperButton },
  { place: 'button', key: 'update', isShown: needsUpdate, Content: UpdateFirmwareButton },
  {
    place: 'tap',
    key: 'planner',
    isShown: hasFeedingPlanner,
    label: texts.openPlanner,
    load: () => feedingPlannerRoute.load(),
    open: (get, camera) => void get(Router).push(feedingPlannerRoute, { camera }),
  },
]
