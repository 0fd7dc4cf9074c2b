import { TriangleAlert } from 'lucide-react'
import { useCallback, useEffect, useRef, useState } from 'react'
import { CloudProvider } from '../../../cloud/cloud_provider'
import { AnalyticsUseCase } from '../../../diagnostics/analytics_use_case'
import { CamerasBloc } from '../../../domain/devices/cameras_bloc'
import type { BatteryType } from '../../../domain/devices/settings/settings_model'
import { DeviceInSight } from '../../../domain/home/device_in_sight'
import { Feedback } from '../../../kernel/feedback'
import { marked } from '../../../kernel/labels'
import { useInstance, useLeaveGuard, useOwn, useRouter } from '../../../kernel/page_context'
import type { PageProps } from '../../../kernel/route'
import { useValue } from '../../../kernel/state'
import type { ActivationModel } from '../../../models/camera/activation_model'
import type { Model } from '../../../models/camera/camera_type'
import { deviceTypeOf, hasInternalStorage } from '../../../models/camera/device_kind'
import { LifeCycle } from '../../../platform/life_cycle'
import { keepAwake } from '../../../platform/wake_lock'
import text from '../../../theme/text.module.css'
import { CameraSeriesIconWidget } from '../../../widgets/drawn/camera_series_icon_widget'
import { RadioRow } from '../../../widgets/fields/option_row'
import { PageFrame } from '../../../widgets/frames/page_frame'
import { QuestionDialog } from '../../../widgets/frames/question_dialog'
import { Icon } from '../../../widgets/icons/icon'
import { Button } from '../../../widgets/touch/button'
import { DeviceOnboardingAnalyticsUseCase } from '../onboarding_analytics'
import type { DeviceProblem, ProblemStep } from '../onboarding_events'
import {
  type ActivationArgs,
  type ActivationPageResult,
  importPlanRoute,
  onboardingSetupRoute,
} from '../onboarding_routes'
import { onboardingTexts } from '../onboarding_texts'
import { OnboardingWay } from '../onboarding_way'
import styles from './activation_page.module.css'
import { ActivationProblemView } from './activation_problem'
import { type ActivationEvent, ActivationUseCase } from './activation_use_case'
import { LedBlinkAnimation } from './led_blink_animation'
import { Preparations } from './preparations'
import { Step, type StepState, Steps } from './step_list'

const texts = onboardingTexts.activation

const underWay: readonly ActivationEvent[] = [
  'currentStateCheck',
  'carrierActivation',
  'deviceBatterySetting',
  'cameraAwaiting',
]
const isUnderWay = (event: ActivationEvent) => underWay.includes(event)
const isProblem = (event: ActivationEvent): event is DeviceProblem => !isUnderWay(event) && event !== 'complete'

/** From the code to a device that works, on one page: what the cloud does ticks off beside what the hands do. */
export default function ActivationPage({
  argument: { activation },
  close,
}: PageProps<ActivationArgs, ActivationPageResult>) {
  const { physicalDeviceIdentifier: cameraId, deviceName, model, activationMode } = activation
  const router = useRouter()
  const feedback = useInstance(Feedback)
  const inSight = useInstance(DeviceInSight)
  const analytics = useInstance(DeviceOnboardingAnalyticsUseCase)
  const isNewWay = useInstance(OnboardingWay).isNew(activation)
  const bloc = useOwn(get => new ActivationUseCase(get(CloudProvider), get(CamerasBloc), get(LifeCycle), activation))
  const { event, isLineLost, erasesStorage } = useValue(bloc.state)
  const isSimChange = activationMode === 'simChange'
  const isSimDone = isSimChange && (event === 'cameraAddedToUser' || event === 'complete')

  useEffect(keepAwake, [])
  useEffect(() => {
    analytics.begin(activation)
    bloc.begin()
  }, [bloc, analytics, activation])
  useReports(activation, event)
  const trackProblem = useCallback(
    (step: ProblemStep) => {
      if (isProblem(event) && !isSimDone) analytics.trackProblem(event, step, isNewWay)
    },
    [event, isSimDone, analytics, isNewWay],
  )
  useEffect(() => trackProblem(''), [trackProblem])
  useLeaveGuard(
    useCallback(() => {
      trackProblem('_Cancel')
      if (event === 'complete') analytics.track('registeredHidden')
      if (isUnderWay(event)) {
        const isSim = event === 'currentStateCheck' || event === 'carrierActivation'
        analytics.track(isSim ? 'carrierHidden' : 'powerOnHidden')
        inSight.want(cameraId)
        if (event !== 'currentStateCheck') feedback.showMessage(texts.goesOn(deviceName), { force: true })
      }
      return true
    }, [event, analytics, trackProblem, inSight, cameraId, deviceName, feedback]),
  )
  useEffect(() => {
    if (!isSimDone) return
    close('successful')
    feedback.showMessage(texts.simWorks(deviceName), { type: 'successful' })
  }, [isSimDone, close, feedback, deviceName])

  const goOn = useCallback(() => {
    analytics.track('registeredNext')
    if (activation.replaced) router.replace(importPlanRoute, { activation })
    else router.replace(onboardingSetupRoute, { cameraId, leads: true })
  }, [analytics, router, cameraId, activation])

  if (isSimDone) return null
  if (event === 'complete') return <Complete name={deviceName} model={model} isBrief={isNewWay} onNext={goOn} />
  if (isProblem(event)) {
    return (
      <ActivationProblemView
        problem={event}
        device={activation}
        onStep={trackProblem}
        onRetry={() => bloc.begin()}
        onClose={() => {
          if (event !== 'cameraAddedToUser') return close()
          inSight.want(cameraId)
          close('successful')
        }}
      />
    )
  }
  return (
    <UnderWay
      title={isSimChange ? texts.simChange : texts.title}
      name={deviceName}
      model={model}
      event={event}
      isLineLost={isLineLost}
      erasesStorage={erasesStorage}
      isSimOnly={isSimChange}
      onBattery={type => {
        analytics.track('batteryChosen', { 'Battery Type Selected': type, Source: 'Device Card' })
        bloc.chooseBattery(type)
      }}
    />
  )
}

/** Tells how far the device is, each step once. */
function useReports(activation: ActivationModel, event: ActivationEvent): void {
  const analytics = useInstance(DeviceOnboardingAnalyticsUseCase)
  const reports = useInstance(AnalyticsUseCase)
  const told = useRef<ActivationEvent>(undefined)
  useEffect(() => {
    const former = told.current
    if (former === event) return
    told.current = event
    if (former === 'carrierActivation') {
      const hasFailed = isProblem(event) && event !== 'cameraAddedToUser'
      analytics.track(hasFailed ? 'carrierFailed' : 'carrierActivated', { Action: hasFailed ? 'Failed' : 'Success' })
    }
    if (event === 'carrierActivation') analytics.track('carrierActivation')
    if (event === 'cameraAwaiting') analytics.track('activation')
    if (event !== 'complete') return
    analytics.track('registered')
    reports.track('camera_added', {
      camera_brand: '',
      camera_sw_version: '',
      camera_serial_number: '',
      camera_model: activation.category,
      camera_imei: activation.physicalDeviceIdentifier,
    })
  }, [event, analytics, reports, activation])
}

interface UnderWayProps {
  readonly title: string
  readonly name: string
  readonly model: Model
  readonly event: ActivationEvent
  readonly isLineLost: boolean
  readonly erasesStorage: boolean
  readonly isSimOnly: boolean
  readonly onBattery: (type: BatteryType) => void
}

const lateMs = 120_000
const feederBatteries = ['lead12Volt', 'lithium12Volt', 'lead6Volt', 'lithium6Volt'] as const

/** The SIM and the hands work side by side. Only switching on has to wait for the SIM. */
function UnderWay(props: UnderWayProps) {
  const { title, name, model, event, isLineLost, erasesStorage, isSimOnly, onBattery } = props
  const feedback = useInstance(Feedback)
  const analytics = useInstance(DeviceOnboardingAnalyticsUseCase)
  const [isPrepared, setIsPrepared] = useState(false)
  const [battery, setBattery] = useState<(typeof feederBatteries)[number]>()
  const [hasBattery, setHasBattery] = useState(false)
  const type = deviceTypeOf(model)
  const storage = hasInternalStorage(model) ? 'internal' : 'card'
  const isSimReady = event === 'deviceBatterySetting' || event === 'cameraAwaiting'
  const asksForBattery = type === 'feeder' && isPrepared && !hasBattery && event !== 'cameraAwaiting'
  const isToSwitchOn = isPrepared && !asksForBattery
  const isLate = useLate(isToSwitchOn && event === 'cameraAwaiting')

  const prepare = async () => {
    analytics.track('prepared')
    if (erasesStorage) {
      analytics.track('formatShown')
      const isSure = await feedback.dialog(QuestionDialog, {
        title: texts.eraseQuestion[storage],
        message: texts.eraseMessage[storage],
        action: texts.erase,
        tone: 'danger',
      })
      analytics.track(isSure ? 'formatConfirmed' : 'formatClosed')
      if (!isSure) return
    }
    analytics.track(type === 'feeder' ? 'batteryShown' : 'powerOn')
    setIsPrepared(true)
  }
  const takeBattery = () => {
    if (!battery) return
    setHasBattery(true)
    onBattery(battery)
  }
  const handsState = (isTurn: boolean, isDone: boolean): StepState => (isDone ? 'done' : isTurn ? 'active' : 'pending')
  return (
    <PageFrame
      title={title}
      bottom={
        isSimOnly ? undefined : !isPrepared ? (
          <Button
            look="filled"
            // Until then nobody knows whether there is something to ask first.
            disabled={event === 'currentStateCheck'}
            onClick={() => void prepare()}
            {...marked('cameraActivationNextButton')}
          >
            {texts.ready}
          </Button>
        ) : asksForBattery ? (
          <Button look="filled" disabled={!battery} onClick={takeBattery} {...marked('cameraRegisteredNext')}>
            {onboardingTexts.next}
          </Button>
        ) : undefined
      }
    >
      <div className={styles.head}>
        <CameraSeriesIconWidget model={model} />
        <p className={text.headlineSmall}>{name}</p>
        {isLineLost && (
          <p className={`${styles.lost} ${text.bodyMedium}`} role="status">
            {texts.lineLost}
          </p>
        )}
      </div>
      <Steps>
        <Step state={isSimReady ? 'done' : 'waiting'} name={texts.sim}>
          <p className={text.bodyMedium}>{event === 'carrierActivation' ? texts.simActive : texts.simChecking}</p>
        </Step>
        {!isSimOnly && (
          <>
            <Step state={handsState(true, isPrepared)} name={texts.prepare}>
              <Preparations model={model} />
              {erasesStorage && (
                <p className={`${styles.erases} ${text.bodyMedium}`}>
                  <Icon of={TriangleAlert} size={20} />
                  {texts.erases[storage]}
                </p>
              )}
            </Step>
            {type === 'feeder' && (
              <Step state={handsState(asksForBattery, isToSwitchOn)} name={texts.battery}>
                <div role="radiogroup" aria-label={texts.battery}>
                  {feederBatteries.map(each => (
                    <RadioRow
                      key={each}
                      name="battery"
                      label={texts.batteries[each]}
                      isOn={each === battery}
                      onChoose={() => setBattery(each)}
                    />
                  ))}
                </div>
              </Step>
            )}
            <Step state={isToSwitchOn ? (isSimReady ? 'active' : 'waiting') : 'pending'} name={texts.power}>
              {isSimReady && type === 'camera' && <LedBlinkAnimation />}
              <p className={text.bodyMedium} role="status">
                {isSimReady ? (isLate ? texts.late[type] : texts.powerHints[type]) : texts.powerEarly}
              </p>
              {isLate && type === 'camera' && <Preparations model={model} isAgain />}
            </Step>
          </>
        )}
      </Steps>
    </PageFrame>
  )
}

/** Whether something goes on for longer than it should. */
function useLate(isOn: boolean): boolean {
  const [isLate, setIsLate] = useState(false)
  useEffect(() => {
    if (!isOn) return
    const timer = setTimeout(() => setIsLate(true), lateMs)
    return () => {
      clearTimeout(timer)
      setIsLate(false)
    }
  }, [isOn])
  return isLate
}

interface CompleteProps {
  readonly name: string
  readonly model: Model
  /** Goes on by itself. */
  readonly isBrief: boolean
  readonly onNext: () => void
}

const briefMs = 2000

function Complete({ name, model, isBrief, onNext }: CompleteProps) {
  useEffect(() => {
    navigator.vibrate?.([30, 60, 30])
    if (!isBrief) return
    const timer = setTimeout(onNext, briefMs)
    return () => clearTimeout(timer)
  }, [isBrief, onNext])
  return (
    <PageFrame
      title={texts.title}
      bottom={
        <Button look="filled" onClick={onNext} {...marked('cameraRegisteredNext')}>
          {onboardingTexts.next}
        </Button>
      }
    >
      <div className={styles.end} role="status">
        <CameraSeriesIconWidget model={model} badge="success" />
        <h2 className={text.headlineSmall}>{texts.complete(name)}</h2>
        <p className={text.bodyMedium}>{texts.completeHint}</p>
      </div>
    </PageFrame>
  )
}
