import { Receipt } from 'lucide-react'
import { useEffect } from 'react'
import { useFeatureFlag } from '../../../diagnostics/feature_flags/use_feature_flag'
import { CameraActivationBloc } from '../../../domain/devices/camera_activation_bloc'
import { useClosePageWithDevice, useUpToDateDevice } from '../../../domain/devices/use_device'
import { DevicePlansStore } from '../../../domain/plans/device_plans'
import { useDevicePlan } from '../../../domain/plans/use_device_plan'
import { useDependency } from '../../../kernel/page_context'
import type { PageProps } from '../../../kernel/route'
import { ModeBanner } from '../../../widgets/frames/demo_mode_banner'
import { PageFrame } from '../../../widgets/frames/page_frame'
import { LoadableView } from '../../../widgets/states/loadable_view'
import { ShaderProgressWidget } from '../../../widgets/states/placeholders_and_shimmering_skeletons'
import type { CameraPlanInfoPageArgs } from '../plans_routes'
import { plansTexts as texts } from '../plans_texts'
import styles from './device_plan.module.css'
import { DevicePlanInNewDesign } from './device_plan_in_new_design'
import { DevicePlanInOldDesign } from './device_plan_in_old_design'

/** A device's plan: name, price, usage, and all actions for it. */
export default function CameraPlanInfoPage({ argument }: PageProps<CameraPlanInfoPageArgs>) {
  const plans = useDependency(DevicePlansStore)
  const camera = useUpToDateDevice(argument.camera)
  useClosePageWithDevice(camera)
  const { id } = camera
  const plan = useDevicePlan(id)
  // Poll devices that are being activated: the user can choose a plan as soon as this device is active.
  const activations = useDependency(CameraActivationBloc)
  useEffect(() => activations.watch(), [activations])
  const Plan = useFeatureFlag('newSubscriptionOnboardingFlow') ? DevicePlanInNewDesign : DevicePlanInOldDesign
  return (
    <PageFrame title={camera.name} isName banner={<ModeBanner />}>
      <LoadableView
        value={plan}
        failed={texts.planFailed}
        failedIcon={Receipt}
        onRetry={() => void plans.request(id).reload()}
        skeleton={
          <ShaderProgressWidget>
            <div className={styles.block} style={{ height: '11rem' }} />
            <div className={styles.block} style={{ height: '6rem' }} />
            <div className={styles.block} style={{ height: '4.5rem' }} />
          </ShaderProgressWidget>
        }
      >
        {({ plan, upcoming }) => <Plan camera={camera} plan={plan} upcoming={upcoming} />}
      </LoadableView>
    </PageFrame>
  )
}
