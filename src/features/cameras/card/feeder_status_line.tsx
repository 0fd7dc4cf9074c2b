import { Clock } from 'lucide-react'
import { type ReactNode, useEffect } from 'react'
import { useActiveStatusEvents } from '../../../domain/devices/status_events/use_active_status_events'
import { CalibrationUseCase, type FeederCalibrationStatus } from '../../../domain/feeders/calibration_use_case'
import { FeedNowBloc, getFeedingRequestStatus } from '../../../domain/feeders/feed_now_bloc'
import { FeedNowUseCase } from '../../../domain/feeders/feed_now_use_case'
import { useDependency } from '../../../kernel/page_context'
import { useObservableValue } from '../../../kernel/state'
import { type AppCameraModel, isOverAnHourOld } from '../../../models/camera/app_camera_model'
import type { ChangedEvent } from '../../../models/camera/device_status_changes'
import { isHopperEmpty, needsFirstCalibration } from '../../../models/camera/feeder_request_rules'
import { hasRunningPlan } from '../../../models/camera/running_plan'
import { isMeasuring } from '../../../models/feeders/feeder_calibration'
import { feederStatusAndCalendarTexts } from '../../../widgets/feeders/feeder_status_and_calendar_texts'
import { Icon } from '../../../widgets/icons/icon'
import { OnDemandWidget } from '../../../widgets/photo_or_video_requests/on_demand_widget'
import { Spinner } from '../../../widgets/touch/spinner'

const texts = feederStatusAndCalendarTexts.line

interface FeederStatus {
  readonly text: string
  /** `waiting`: a request is waiting for the device. `todo`, `problem`: the user has to do something. */
  readonly kind: 'inProgress' | 'waiting' | 'todo' | 'problem'
}

interface FeederStatusContext {
  readonly events: readonly ChangedEvent[]
  readonly calibration: FeederCalibrationStatus | undefined
  readonly feedingRequest: ReturnType<typeof getFeedingRequestStatus>
}

/** The problems that a feeder can report, with their texts. Those that prevent feeding come first. */
const problems: readonly (readonly [ChangedEvent, string])[] = [
  ['feederNoMotorDetected', texts.noMotor],
  ['feederMotorJam', texts.jammed],
  ['feederShortCircuit', texts.shortCircuit],
  ['emptyFeedLevel', texts.empty],
  ['feederMeterMountingError', texts.sensorLoose],
  ['feederSensorError', texts.sensorBroken],
  ['feederMeterRangingFailure', texts.sensorBlind],
  ['feederLowMeterBattery', texts.sensorBattery],
]

/** Returns what a feeder is doing now, or else its most important problem. */
export function getFeederStatus(
  feeder: AppCameraModel,
  { events, calibration, feedingRequest }: FeederStatusContext,
): FeederStatus | undefined {
  const { feederDeviceState, onDemandState }: Partial<AppCameraModel> = isOverAnHourOld(feeder.activityReceivedAt)
    ? {}
    : feeder
  if (feederDeviceState === 'feeding') return { text: texts.feeding, kind: 'inProgress' }
  if (feederDeviceState === 'gettingFeedLevel') return { text: texts.measuring, kind: 'inProgress' }
  if (calibration && calibration !== 'unknown' && isMeasuring(calibration))
    return { text: texts.measuring, kind: 'inProgress' }
  const request = feederDeviceState === 'feedRequested' ? 'accepted' : feedingRequest
  if (request) return { text: texts.request[request], kind: request === 'unanswered' ? 'waiting' : 'inProgress' }
  // Without a running plan, the feeder reports nothing new, and its problems may be months old. The card then shows that
  // the plan is missing or paused.
  if (!hasRunningPlan(feeder)) return undefined
  if (onDemandState === 'onDemandPending') return { text: texts.gettingReady, kind: 'waiting' }
  const problem = problems.find(([event]) =>
    event === 'emptyFeedLevel' ? isHopperEmpty(feeder, events) : events.includes(event),
  )
  if (problem) return { text: problem[1], kind: 'problem' }
  if (needsFirstCalibration(feeder)) {
    if (events.includes('pendingFW')) return { text: texts.updating, kind: 'waiting' }
    return { text: events.includes('newFW') ? texts.updateFirst : texts.calibrate, kind: 'todo' }
  }
  return undefined
}

interface FeederStatusLineProps {
  readonly feeder: AppCameraModel
  /** What the line shows while the feeder is doing nothing and has no problem, such as the time of the last sync. */
  readonly children: ReactNode
}

/** Shows in one line what a feeder is doing, and polls its state while it's visible. */
export function FeederStatusLine({ feeder, children }: FeederStatusLineProps) {
  const { id, cloudId, isCalibrated } = feeder
  const feeding = useDependency(FeedNowUseCase)
  const calibrations = useDependency(CalibrationUseCase)
  const feedingRequest = useObservableValue(useDependency(FeedNowBloc).pending, feedings =>
    getFeedingRequestStatus(feedings[id]),
  )
  const calibration = useObservableValue(calibrations.states, states => states.get(cloudId))
  const events = useActiveStatusEvents(id)
  useEffect(() => feeding.watch(), [feeding])
  // biome-ignore lint/correctness/useExhaustiveDependencies: other changes of the feeder have no effect on it
  useEffect(() => calibrations.loadIfNeeded(feeder), [calibrations, id, isCalibrated])

  const status = getFeederStatus(feeder, { events, calibration, feedingRequest })
  if (!status) return children
  if (status.kind === 'todo') return status.text
  const icon =
    status.kind === 'inProgress' ? (
      <Spinner size={14} isImmediate />
    ) : (
      status.kind === 'waiting' && <Icon of={Clock} size={16} />
    )
  return (
    <OnDemandWidget step={{ sign: icon, text: status.text, ...(status.kind === 'problem' && { tone: 'problem' }) }} />
  )
}
