import { CameraOff, Flashlight, FlashlightOff, Keyboard } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { AnalyticsUseCase } from '../../../diagnostics/analytics_use_case'
import { OnboardingCoachmarkTour } from '../../../domain/guidance/onboarding_tour'
import { Feedback } from '../../../kernel/feedback'
import { useDependency, useDisposable, useRouter } from '../../../kernel/page_context'
import type { PageProps } from '../../../kernel/route'
import { useObservableValue } from '../../../kernel/state'
import { getTestIdAttributes } from '../../../kernel/test_attributes'
import { AppLifeCycle } from '../../../platform/life_cycle'
import text from '../../../theme/text.module.css'
import { PageFrame } from '../../../widgets/frames/page_frame'
import { useBackNavigationAnalytics } from '../../../widgets/frames/use_back_navigation_analytics'
import { OnboardingCoachMarks } from '../../../widgets/guidance/onboarding_coach_marks'
import { Icon } from '../../../widgets/icons/icon'
import { Button } from '../../../widgets/touch/button'
import { DeviceOnboardingRouter } from '../device_onboarding_router'
import { DeviceOnboardingAnalyticsUseCase } from '../onboarding_analytics'
import { getImeiHelpEventNames } from '../onboarding_events'
import { imeiInputRoute } from '../onboarding_routes'
import { onboardingTexts as texts } from '../onboarding_texts'
import { useSupportDialog } from '../support_dialog'
import { CheckImeiUseCase, shouldSuggestContactingSupport } from './check_imei_use_case'
import styles from './device_code_scan_page.module.css'
import { QrReader } from './qr_reader'
import { DeviceCodeScanBloc, getQrReaderLoadProblem } from './scan_bloc'

const lateMs = 4000

/** Scans the QR code of a device. Users can also type the IMEI instead. */
export default function DeviceCodeScanPage(_: PageProps) {
  const router = useRouter()
  const feedback = useDependency(Feedback)
  const analytics = useDependency(DeviceOnboardingAnalyticsUseCase)
  const generalAnalytics = useDependency(AnalyticsUseCase)
  const onboardingRouter = useDependency(DeviceOnboardingRouter)
  const askSupport = useSupportDialog()
  const reader = useDisposable(() => new QrReader())
  const bloc = useDisposable(
    get =>
      new DeviceCodeScanBloc(
        reader,
        get(CheckImeiUseCase),
        get(AppLifeCycle),
        async device => {
          analytics.begin(device)
          await onboardingRouter.openNextPage(device)
        },
        isAllowed => {
          generalAnalytics.track('Access Camera', { Status: isAllowed ? 'Allow' : "Don't Allow" })
          analytics.track(isAllowed ? 'cameraAllowed' : 'cameraDenied')
        },
      ),
  )
  const { camera, hasLight, isLightOn, isChecking, problem } = useObservableValue(bloc.state)
  const readerState = useObservableValue(reader.state)
  const [isLate, setIsLate] = useState(false)
  const video = useRef<HTMLVideoElement>(null)
  const lightButton = useRef<HTMLButtonElement>(null)
  const tour = useDependency(OnboardingCoachmarkTour)
  useEffect(() => (video.current ? bloc.startScanning(video.current) : undefined), [bloc])
  useEffect(() => {
    const timer = setTimeout(() => setIsLate(true), lateMs)
    return () => clearTimeout(timer)
  }, [])

  useEffect(() => {
    if (problem === 'invalidImei') analytics.track('codeRefused')
  }, [problem, analytics])
  useBackNavigationAnalytics(() => analytics.track('scanLeft'))

  const hasCamera = camera === 'starting' || camera === 'running'
  const shownProblem = problem ?? (hasCamera ? getQrReaderLoadProblem(readerState, isLate) : undefined)
  // If the server doesn't respond, the scanner tries again by itself, so the user only has to wait.
  const problemText = shownProblem === 'noAnswer' ? texts.holdOn : shownProblem && texts.codeProblems[shownProblem]
  const statusText = problemText ?? (isChecking ? texts.checking : texts.scanHint)
  const switchLight = () => {
    // The user has found the button for the light, so the guided tour doesn't need to explain it.
    tour.finish('qr')
    analytics.track('light', { State: isLightOn ? 'Off' : 'On' })
    void bloc.toggleLight()
  }
  const typeImei = async () => {
    analytics.setImeiTyped(true)
    analytics.track('typing')
    const device = await router.push(imeiInputRoute)
    if (!device) return analytics.setImeiTyped(false)
    analytics.begin(device)
    await onboardingRouter.openNextPage(device).catch(error => feedback.showFailure(error, texts.devicesFailed))
  }
  return (
    <PageFrame
      title={texts.addDevice}
      content="fills"
      bottom={
        <>
          {hasCamera && hasLight && (
            <Button
              ref={lightButton}
              look="outlined"
              icon={isLightOn ? FlashlightOff : Flashlight}
              aria-pressed={isLightOn}
              onClick={switchLight}
            >
              {texts.light}
            </Button>
          )}
          <Button
            look={hasCamera ? 'outlined' : 'filled'}
            icon={Keyboard}
            onClick={() => void typeImei()}
            {...getTestIdAttributes('onboarding_type_number')}
          >
            {texts.typeNumber}
          </Button>
        </>
      }
    >
      <div className={styles.view} data-camera={camera}>
        <video ref={video} className={styles.video} muted playsInline aria-label={texts.cameraView} />
        {hasCamera ? (
          <div className={styles.frame} data-checking={isChecking && !problem} />
        ) : (
          <div className={styles.refused}>
            <Icon of={CameraOff} size={48} />
            <p className={text.bodyMedium}>{texts.cameraRefusals[camera]}</p>
          </div>
        )}
      </div>
      {hasCamera && (
        <p className={`${styles.words} ${text.bodyMedium}`} role="status" data-problem={problem !== undefined}>
          {statusText}
        </p>
      )}
      {hasCamera && hasLight && (
        <OnboardingCoachMarks
          segment="qr"
          marks={[{ control: lightButton, ...texts.coachmarkQrFlashlight }]}
          whileShown={() => bloc.pauseScanning()}
        />
      )}
      {shouldSuggestContactingSupport(problem) && (
        <Button
          className={styles.support ?? ''}
          onClick={() => void askSupport(step => analytics.track(getImeiHelpEventNames(step)))}
        >
          {texts.contactSupport}
        </Button>
      )}
    </PageFrame>
  )
}
