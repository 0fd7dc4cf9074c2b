import { ChartColumn, Scale, Wheat } from 'lucide-react'
import { useCallback } from 'react'
import { AnalyticsUseCase } from '../../../diagnostics/analytics_use_case'
import { CamerasBloc } from '../../../domain/devices/cameras_bloc'
import { CalibrationUseCase } from '../../../domain/feeders/calibration_use_case'
import { FeedNowBloc } from '../../../domain/feeders/feed_now_bloc'
import { feedProperties, hopperProperties } from '../../../domain/feeders/feeder_analytics'
import { Feedback } from '../../../kernel/feedback'
import { marked } from '../../../kernel/labels'
import { useInstance, useRouter } from '../../../kernel/page_context'
import { useValue } from '../../../kernel/state'
import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import { isCalibrating } from '../../../models/feeders/feeder_calibration'
import { HopperFull } from '../../../widgets/icons/assets/feeder'
import { Button } from '../../../widgets/touch/button'
import { calibrationRoute, feedNowRoute, feedUsageRoute, fillHopperRoute } from '../feeders_routes'
import { feederCardTexts as texts } from './feeder_card_texts'

interface ButtonProps {
  readonly camera: AppCameraModel
}

/** One feeding at a time: until its end is known there is no other. */
export function FeedNowButton({ camera }: ButtonProps) {
  const { id, name, battery } = camera
  const router = useRouter()
  const feedback = useInstance(Feedback)
  const isFeeding = useValue(
    useInstance(FeedNowBloc).open,
    useCallback((open: FeedNowBloc['open']['value']) => open[id] !== undefined, [id]),
  )
  const open = () => {
    if (battery === 'unknown' || battery === 'level5') {
      return feedback.showMessage(texts.batteryTooLow(name), { type: 'error' })
    }
    void router.push(feedNowRoute, { camera })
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
      {texts.feedNow}
    </Button>
  )
}

export function RefillButton({ camera }: ButtonProps) {
  const router = useRouter()
  return (
    <Button
      look="outlined"
      icon={HopperFull}
      onPointerDown={() => void fillHopperRoute.load().catch(() => {})}
      onClick={() => void router.push(fillHopperRoute, { camera })}
      {...marked('deviceList_fill_hopper', { value: camera.name })}
    >
      {texts.refill}
    </Button>
  )
}

export function FeedUsageButton({ camera }: ButtonProps) {
  const router = useRouter()
  const analytics = useInstance(AnalyticsUseCase)
  const open = () => {
    analytics.track('Homepage_FeedUsage', hopperProperties(camera))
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
      {texts.usage}
    </Button>
  )
}

/** Without its levels a feeder can't tell how much is left. */
export function CalibrateButton({ camera }: ButtonProps) {
  const { id, name, cloudId } = camera
  const router = useRouter()
  const cameras = useInstance(CamerasBloc)
  const analytics = useInstance(AnalyticsUseCase)
  const hasBegun = useValue(
    useInstance(CalibrationUseCase).states,
    useCallback(
      (states: CalibrationUseCase['states']['value']) => {
        const state = states.get(cloudId)
        return state !== undefined && state !== 'unknown' && isCalibrating(state)
      },
      [cloudId],
    ),
  )
  const open = async () => {
    analytics.track('Homepage_Calibrate', feedProperties(camera))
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
