import { ChartColumn, CircleArrowUp, Scale, Wheat } from 'lucide-react'
import { useState } from 'react'
import { AnalyticsUseCase } from '../../../diagnostics/analytics_use_case'
import { BreadCrumbProvider } from '../../../domain/devices/bread_crumb_provider'
import { CamerasBloc } from '../../../domain/devices/cameras_bloc'
import { SettingsChanges } from '../../../domain/devices/settings/settings_changes'
import { CalibrationUseCase } from '../../../domain/feeders/calibration_use_case'
import { FeedNowBloc } from '../../../domain/feeders/feed_now_bloc'
import { feedProperties, firmwareProperties, usageProperties } from '../../../domain/feeders/feeder_analytics'
import { Feedback } from '../../../kernel/feedback'
import { marked } from '../../../kernel/labels'
import { useInstance, useRouter } from '../../../kernel/page_context'
import { useValue } from '../../../kernel/state'
import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import { hasBatteryForUpdate } from '../../../models/camera/battery'
import { isCalibrating } from '../../../models/feeders/feeder_calibration'
import { QuestionDialog } from '../../../widgets/frames/question_dialog'
import { HopperFull } from '../../../widgets/icons/assets/feeder'
import { Button } from '../../../widgets/touch/button'
import { calibrationRoute, feedNowRoute, feedUsageRoute, fillHopperRoute } from '../feeders_routes'
import { feederCardTexts as texts } from './feeder_card_texts'
import { useHindrance } from './use_hindrance'

interface ButtonProps {
  readonly camera: AppCameraModel
}

/** One feeding at a time: until its end is known there is no other. */
export function FeedNowButton({ camera }: ButtonProps) {
  const { id, name } = camera
  const router = useRouter()
  const isHindered = useHindrance(camera)
  const isFeeding = useValue(useInstance(FeedNowBloc).open, feedings => feedings[id] !== undefined)
  const open = () => {
    if (!isHindered('feed')) void router.push(feedNowRoute, { camera })
  }
  return (
    <Button
      look="outlined"
      icon={Wheat}
      isWorking={isFeeding}
      onPointerDown={() => void feedNowRoute.load().catch(() => {})}
      onClick={open}
      {...marked('deviceList_feed_now', { value: name })}
    >
      <span {...marked('feed_now_button')}>{texts.feedNow}</span>
    </Button>
  )
}

export function RefillButton({ camera }: ButtonProps) {
  const router = useRouter()
  const isHindered = useHindrance(camera)
  return (
    <Button
      look="outlined"
      icon={HopperFull}
      onPointerDown={() => void fillHopperRoute.load().catch(() => {})}
      onClick={() => !isHindered('measure') && void router.push(fillHopperRoute, { camera })}
      {...marked('deviceList_fill_hopper', { value: camera.name })}
    >
      <span {...marked('feed_now_button')}>{texts.refill}</span>
    </Button>
  )
}

export function FeedUsageButton({ camera }: ButtonProps) {
  const router = useRouter()
  const analytics = useInstance(AnalyticsUseCase)
  const open = () => {
    analytics.track('Homepage_FeedUsage', usageProperties(camera))
    void router.push(feedUsageRoute, { camera })
  }
  return (
    <Button
      look="outlined"
      icon={ChartColumn}
      onPointerDown={() => void feedUsageRoute.load().catch(() => {})}
      onClick={open}
      {...marked('deviceList_feed_usage', { value: camera.name })}
    >
      <span {...marked('food_usage_button')}>{texts.usage}</span>
    </Button>
  )
}

/** Without its levels a feeder can't tell how much is left. */
export function CalibrateButton({ camera }: ButtonProps) {
  const { id, name, cloudId } = camera
  const router = useRouter()
  const cameras = useInstance(CamerasBloc)
  const analytics = useInstance(AnalyticsUseCase)
  const hasBegun = useValue(useInstance(CalibrationUseCase).states, states => {
    const state = states.get(cloudId)
    return state !== undefined && state !== 'unknown' && isCalibrating(state)
  })
  const isHindered = useHindrance(camera)
  const open = async () => {
    analytics.track('Homepage_Calibrate', feedProperties(camera))
    if (!hasBegun && isHindered('measure')) return
    await router.push(calibrationRoute, { camera })
    await cameras.refreshItem(id)
  }
  return (
    <Button
      look="filled"
      icon={Scale}
      onPointerDown={() => void calibrationRoute.load().catch(() => {})}
      onClick={() => void open()}
      {...marked('deviceList_calibrate', { value: name })}
    >
      {hasBegun ? texts.continueCalibration : texts.calibrate}
    </Button>
  )
}

/** Newer firmware may measure otherwise: so it comes before the first calibration. */
export function UpdateFirmwareButton({ camera }: ButtonProps) {
  const { name } = camera
  const settings = useInstance(SettingsChanges)
  const crumbs = useInstance(BreadCrumbProvider)
  const feedback = useInstance(Feedback)
  const analytics = useInstance(AnalyticsUseCase)
  const [isWorking, setIsWorking] = useState(false)
  const track = (step = '') => analytics.track(`Device Card_Update Firmware${step}`, firmwareProperties(camera))
  const update = async () => {
    track()
    if (!hasBatteryForUpdate(camera)) return feedback.showMessage(texts.updateNeedsBattery(name), { type: 'error' })
    const isSure = await feedback.dialog(QuestionDialog, texts.updateQuestion)
    track(isSure ? '_Proceed' : '_Cancel')
    if (!isSure) return
    feedback.forgetMessage()
    setIsWorking(true)
    try {
      await settings.save(camera, { firmwareUploadRequired: true })
      feedback.showMessage(texts.updateAsked(name), { type: 'successful' })
      void crumbs.refresh()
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
      {...marked('deviceList_update', { value: name })}
    >
      {texts.updateFirmware}
    </Button>
  )
}
