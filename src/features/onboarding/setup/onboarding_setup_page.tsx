import { LocateFixed, MapPin, Receipt } from 'lucide-react'
import { useEffect } from 'react'
import { DeviceListScrollTarget } from '../../../domain/home/device_list_scroll_target'
import { PurchaseProcessor } from '../../../domain/plans/purchases'
import { useDevicePlan } from '../../../domain/plans/use_device_plan'
import { useDependency, useDisposable, useRouter } from '../../../kernel/page_context'
import type { PageProps } from '../../../kernel/route'
import { useObservableValue } from '../../../kernel/state'
import { getTestIdAttributes } from '../../../kernel/test_attributes'
import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import { deviceTypeOf } from '../../../models/camera/device_kind'
import { hasValidLocation } from '../../../models/location_coordinates'
import text from '../../../theme/text.module.css'
import { PageFrame } from '../../../widgets/frames/page_frame'
import { Button } from '../../../widgets/touch/button'
import { CameraSeriesIconWidget } from '../camera_series_icon_widget'
import { DeviceLoadingBoundary } from '../device_loading_boundary'
import { DeviceOnboardingAnalyticsUseCase } from '../onboarding_analytics'
import { type DeviceSetupPageArgs, onboardingFlow } from '../onboarding_routes'
import { onboardingTexts } from '../onboarding_texts'
import { CameraSettingsImporter } from './camera_settings_importer'
import { DeviceSetupBloc, getPlanStepState } from './device_setup_bloc'
import { DeviceSetupStepCard } from './device_setup_step_card'
import { ImportSettingsCard } from './import_settings_card'
import styles from './setup_page.module.css'

const texts = onboardingTexts.setup

/** The setup of a new device: its plan, location and settings. Shows which of these are already done. */
export default function OnboardingSetupPage({ argument }: PageProps<DeviceSetupPageArgs>) {
  const { cameraId } = argument
  const router = useRouter()
  const bloc = useDisposable(DeviceSetupBloc.make(argument))
  const scrollTarget = useDependency(DeviceListScrollTarget)
  useEffect(() => scrollTarget.scrollTo(cameraId), [scrollTarget, cameraId])
  return (
    <DeviceLoadingBoundary title={texts.title} cameraId={cameraId}>
      {camera => <Setup camera={camera} bloc={bloc} onFinish={() => router.finishFlow(onboardingFlow)} />}
    </DeviceLoadingBoundary>
  )
}

interface SetupProps {
  readonly camera: AppCameraModel
  readonly bloc: DeviceSetupBloc
  readonly onFinish: () => void
}

function Setup({ camera, bloc, onFinish }: SetupProps) {
  const analytics = useDependency(DeviceOnboardingAnalyticsUseCase)
  const settingsImport = useDependency(CameraSettingsImporter)
  const isPlacing = useObservableValue(bloc.isLocating)
  const type = deviceTypeOf(camera.model)
  const hasPlace = hasValidLocation(camera)
  useEffect(() => void bloc.begin(), [bloc])
  // A plan whose payment isn't confirmed yet is shown as ordered, so that the user doesn't order another one.
  const purchases = useDependency(PurchaseProcessor)
  const isPlanOrdered = useObservableValue(purchases.pending, () => purchases.isPlanOrdered(camera.id))
  const plan = useDevicePlan(camera.id).data?.plan
  const planState = getPlanStepState(camera, plan, isPlanOrdered)
  const planTexts = {
    done: plan?.basicPlan?.displayName ?? camera.subscriptionName ?? '',
    ordered: texts.planOrdered,
    paused: texts.planPaused[type],
    missing: texts.planMissing[type],
  }
  const finish = async () => {
    if (!(await bloc.confirmFinish(['plan', 'place']))) return
    analytics.track('home')
    if (settingsImport.isOfferedTo(camera) && !settingsImport.hasCopiedTo(camera))
      analytics.trackImportOffer('_Skip', camera.model)
    onFinish()
  }
  return (
    <PageFrame
      title={texts.title}
      bottom={
        <Button look="filled" onClick={() => void finish()} {...getTestIdAttributes('onboarding_finish')}>
          {texts.finish}
        </Button>
      }
    >
      <div className={styles.page}>
        <CameraSeriesIconWidget model={camera.model} badge="success" />
        <p className={text.headlineSmall}>{camera.name}</p>
        <DeviceSetupStepCard
          icon={Receipt}
          title={texts.plan}
          isDone={planState === 'done'}
          statusText={planTexts[planState]}
        >
          {(planState === 'paused' || planState === 'missing') && (
            <Button look="outlined" onClick={() => void bloc.openStep('plan')}>
              {texts.choosePlan}
            </Button>
          )}
        </DeviceSetupStepCard>
        <DeviceSetupStepCard
          icon={MapPin}
          title={texts.place}
          isDone={hasPlace}
          statusText={hasPlace ? texts.placeHas : texts.placeMissing[type]}
        >
          {!hasPlace && (
            <Button
              look="outlined"
              icon={LocateFixed}
              isWorking={isPlacing}
              onClick={() => void bloc.setToPhoneLocation()}
            >
              {texts.besideIt}
            </Button>
          )}
          <Button look="outlined" onClick={() => void bloc.openStep('place')}>
            {hasPlace ? texts.placeChange : texts.placeOnMap}
          </Button>
        </DeviceSetupStepCard>
        <ImportSettingsCard camera={camera} />
      </div>
    </PageFrame>
  )
}
