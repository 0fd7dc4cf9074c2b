import type { CardMoment, CardPart } from '../../domain/home/card_part'
import { Router } from '../../kernel/router'
import { hasPermission } from '../../models/camera/access_rights'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import { deviceTypeOf } from '../../models/camera/device_kind'
import {
  CalibrateButton,
  FeedNowButton,
  FeedUsageButton,
  RefillButton,
  UpdateFirmwareButton,
} from './card/feeder_buttons'
import { feederCardTexts as texts } from './card/feeder_card_texts'
import { FeederWeek } from './card/feeder_week'
import { mayPlan } from './card/may_plan'
import { feederPlannerRoute } from './feeders_routes'

const isFeeder = ({ model }: AppCameraModel): boolean => deviceTypeOf(model) === 'feeder'

/** Knows how full it is, as far as anybody has told. */
const isAtWork = (camera: AppCameraModel): boolean =>
  isFeeder(camera) && camera.simState === 'activated' && camera.isCalibrated !== false

const mayAsk = (camera: AppCameraModel): boolean => isAtWork(camera) && hasPermission(camera, 'requestOnDemand')

const isUncalibrated = (camera: AppCameraModel): boolean =>
  isFeeder(camera) &&
  !camera.isForeign &&
  camera.simState === 'activated' &&
  camera.hasSubscription &&
  camera.isCalibrated === false

/** New firmware comes first: it may measure otherwise. */
const isToCalibrate = (camera: AppCameraModel, { events }: CardMoment): boolean =>
  isUncalibrated(camera) && !events.includes('newFW') && !events.includes('pendingFW')

const isToUpdate = (camera: AppCameraModel, { events }: CardMoment): boolean =>
  isUncalibrated(camera) && events.includes('newFW') && !events.includes('pendingFW')

const weekPx = 68
const gapPx = 8

export const cardParts: readonly CardPart[] = [
  {
    place: 'below',
    key: 'week',
    // Large photos leave room for it. A short row shows today, and the rest when it is opened.
    isShown: (camera, { view, isOpen }) => isAtWork(camera) && (view === 'item' || isOpen),
    heightPx: textScale => weekPx * textScale + gapPx,
    Content: FeederWeek,
  },
  {
    place: 'action',
    key: 'feedNow',
    rank: 'first',
    isShown: (camera, { events }) => mayAsk(camera) && !events.includes('emptyFeedLevel'),
    Content: FeedNowButton,
  },
  { place: 'action', key: 'refill', rank: 'first', isShown: mayAsk, Content: RefillButton },
  { place: 'action', key: 'usage', rank: 'usual', isShown: isAtWork, Content: FeedUsageButton },
  { place: 'button', key: 'calibrate', isShown: isToCalibrate, Content: CalibrateButton },
  { place: 'button', key: 'update', isShown: isToUpdate, Content: UpdateFirmwareButton },
  {
    place: 'tap',
    key: 'planner',
    isShown: mayPlan,
    label: texts.openPlanner,
    load: () => feederPlannerRoute.load(),
    open: (get, camera) => void get(Router).push(feederPlannerRoute, { camera }),
  },
]
