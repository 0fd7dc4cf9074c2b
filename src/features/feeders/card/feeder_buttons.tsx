import { ChartColumn, CircleArrowUp, Scale, Wheat } from 'lucide-react'
import { useState } from 'react'
import { AnalyticsUseCase } from '../../../diagnostics/analytics_use_case'
import { CamerasBloc } from '../../../domain/devices/cameras_bloc'
import { SettingsChangeQueue } from '../../../domain/devices/settings/settings_change_queue'
import { BreadCrumbProvider } from '../../../domain/devices/status_events/bread_crumb_provider'
import { CalibrationUseCase } from '../../../domain/feeders/calibration_use_case'
import { FeedNowBloc, isFeedingInProgress } from '../../../domain/feeders/feed_now_bloc'
import {
  getFeedNowAnalyticsProperties,
  getFeedUsageAnalyticsProperties,
  getFirmwareUpdateAnalyticsProperties,
} from '../../../domain/feeders/feeder_analytics'
import { Feedback } from '../../../kernel/feedback'
import { useDependency, useRouter } from '../../../kernel/page_context'
import { preloadPage } from '../../../kernel/route'
import { useObservableValue } from '../../../kernel/state'
import { getTestIdAttributes } from '../../../kernel/test_attributes'
import { useTimeDependentValue } from '../../../kernel/use_time_dependent_value'
import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import { hasEnoughBatteryForFirmwareUpdate } from '../../../models/camera/battery'
import { isCalibrating } from '../../../models/feeders/feeder_calibration'
import { ConfirmationDialog } from '../../../widgets/frames/confirmation_dialog'
import { HopperFull } from '../../../widgets/icons/assets/feeder'
import { Button } from '../../../widgets/touch/button'
import { feederCalibrationRoute, feedNowRoute, feedUsageRoute, fillHopperRoute } from '../feeders_routes'
import { feederCardTexts as texts } from './feeder_card_texts'
import { useWarnIfFeederCommandBlocked } from './use_warn_if_feeder_command_blocked'

interface FeederButtonProps {
  readonly camera: AppCameraModel
}

/** Opens the "Feed now" page. While the previous feeding is in progress, the button shows that and can't be used. */
export function FeedNowButton({ camera }: FeederButtonProps) {
  const { id, name } = camera
  const router = useRouter()
  const cameras = useDependency(CamerasBloc)
  const warnIfBlocked = useWarnIfFeederCommandBlocked(camera)
  const feeding = useObservableValue(useDependency(FeedNowBloc).pending, feedings => feedings[id])
  const isFeeding = useTimeDependentValue(() => isFeedingInProgress(feeding))
  const open = async () => {
    // The feeder's status contains its battery level, which decides whether it can feed.
    if ((await cameras.getWithStatus(camera)) && !(await warnIfBlocked('feed')))
      void router.push(feedNowRoute, { camera })
  }
  return (
    <Button
      look="outlined"
      icon={Wheat}
      isWorking={isFeeding}
      onPointerDown={() => preloadPage(feedNowRoute)}
      onClick={() => void open()}
      {...getTestIdAttributes('deviceList_feed_now', { value: name })}
    >
      <span {...getTestIdAttributes('feed_now_button')}>{texts.feedNow}</span>
    </Button>
  )
}

export function RefillHopperButton({ camera }: FeederButtonProps) {
  const router = useRouter()
  const warnIfBlocked = useWarnIfFeederCommandBlocked(camera)
  const open = async () => {
    if (!(await warnIfBlocked('measure'))) void router.push(fillHopperRoute, { camera })
  }
  return (
    <Button
      look="outlined"
      icon={HopperFull}
      onPointerDown={() => preloadPage(fillHopperRoute)}
      onClick={() => void open()}
      {...getTestIdAttributes('deviceList_fill_hopper', { value: camera.name })}
    >
      <span {...getTestIdAttributes('feed_now_button')}>{texts.refill}</span>
    </Button>
  )
}

export function FeedUsageButton({ camera }: FeederButtonProps) {
  const router = useRouter()
  const analytics = useDependency(AnalyticsUseCase)
  const open = () => {
    analytics.track('Homepage_FeedUsage', getFeedUsageAnalyticsProperties(camera))
    void router.push(feedUsageRoute, { camera })
  }
  return (
    <Button
      look="outlined"
      icon={ChartColumn}
      onPointerDown={() => preloadPage(feedUsageRoute)}
      onClick={open}
      {...getTestIdAttributes('deviceList_feed_usage', { value: camera.name })}
    >
      <span {...getTestIdAttributes('food_usage_button')}>{texts.usage}</span>
    </Button>
  )
}

/**
 * Opens the calibration, which sets the levels of an empty and a full hopper. Before that, feeders can't measure feed.
 */
export function CalibrateHopperButton({ camera }: FeederButtonProps) {
  const { id, name, cloudId } = camera
  const router = useRouter()
  const cameras = useDependency(CamerasBloc)
  const analytics = useDependency(AnalyticsUseCase)
  const isInProgress = useObservableValue(useDependency(CalibrationUseCase).states, states => {
    const state = states.get(cloudId)
    return state !== undefined && state !== 'unknown' && isCalibrating(state)
  })
  const warnIfBlocked = useWarnIfFeederCommandBlocked(camera)
  const open = async () => {
    analytics.track('Homepage_Calibrate', getFeedNowAnalyticsProperties(camera))
    if (!isInProgress && (await warnIfBlocked('measure'))) return
    await router.push(feederCalibrationRoute, { camera })
    await cameras.refreshItem(id)
  }
  return (
    <Button
      look="filled"
      icon={Scale}
      onPointerDown={() => preloadPage(feederCalibrationRoute)}
      onClick={() => void open()}
      {...getTestIdAttributes('deviceList_calibrate', { value: name })}
    >
      {isInProgress ? texts.continueCalibration : texts.calibrate}
    </Button>
  )
}

/** Starts a firmware update. Offered before the first calibration, since newer firmware may measure differently. */
export function UpdateFirmwareButton({ camera }: FeederButtonProps) {
  const { name } = camera
  const cameras = useDependency(CamerasBloc)
  const settings = useDependency(SettingsChangeQueue)
  const statusEvents = useDependency(BreadCrumbProvider)
  const feedback = useDependency(Feedback)
  const analytics = useDependency(AnalyticsUseCase)
  const [isWorking, setIsWorking] = useState(false)
  const track = (step = '') =>
    analytics.track(`Device Card_Update Firmware${step}`, getFirmwareUpdateAnalyticsProperties(camera))
  const update = async () => {
    track()
    const current = await cameras.getWithStatus(camera)
    if (!current) return
    if (!hasEnoughBatteryForFirmwareUpdate(current))
      return feedback.showMessage(texts.updateNeedsBattery(name), { type: 'error' })
    const isConfirmed = await feedback.dialog(ConfirmationDialog, texts.updateQuestion)
    track(isConfirmed ? '_Proceed' : '_Cancel')
    if (!isConfirmed) return
    feedback.clearMessage()
    setIsWorking(true)
    try {
      await settings.save(camera, { firmwareUploadRequired: true })
      feedback.showMessage(texts.updateAsked(name), { type: 'successful' })
      void statusEvents.request.reload()
    } catch (error) {
      feedback.showFailure(error, texts.updateFailed(name))
    } finally {
      setIsWorking(false)
    }
  }
  return (
    <Button
      look="filled"
      icon={CircleArrowUp}
      isWorking={isWorking}
      onClick={() => void update()}
      {...getTestIdAttributes('deviceList_update', { value: name })}
    >
      {texts.updateFirmware}
    </Button>
  )
}
