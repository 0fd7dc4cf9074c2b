import { Gift, PauseCircle, Receipt, Trash2 } from 'lucide-react'
import { useCallback, useEffect } from 'react'
import { LocalCamerasUseCase } from '../../../domain/devices/local_cameras_use_case'
import { DevicePlans, type KnownPlan } from '../../../domain/plans/device_plans'
import { useInstance, useRouter } from '../../../kernel/page_context'
import type { PageProps } from '../../../kernel/route'
import { useValue } from '../../../kernel/state'
import { hasPermission } from '../../../models/camera/access_rights'
import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import type { CameraPlanModel } from '../../../models/camera/camera_plan_model'
import { ModeBanner } from '../../../widgets/frames/mode_banner'
import { PageFrame } from '../../../widgets/frames/page_frame'
import { LinkRow } from '../../../widgets/setting_rows/link_row'
import { LoadableView } from '../../../widgets/states/loadable_view'
import { ShaderProgressWidget } from '../../../widgets/states/state_views'
import { type CameraPlanInfoPageArgs, promoCodeFlowRoute, removeCameraRoute, suspendRoute } from '../plans_routes'
import { plansTexts as texts } from '../plans_texts'
import styles from './device_plan.module.css'
import { LiveViewPlan } from './live_view_plan'
import { PlanCardRow } from './plan_card_row'
import { PlanHead } from './plan_head'
import { PlanUsage } from './plan_usage'

/** One device's plan: what it is and costs, what is left of it, and all that can be done about it. */
export default function CameraPlanInfoPage({ argument, close }: PageProps<CameraPlanInfoPageArgs>) {
  const plans = useInstance(DevicePlans)
  const { id } = argument.camera
  const { cameras } = useInstance(LocalCamerasUseCase)
  const camera =
    useValue(
      cameras.records,
      useCallback((records?: readonly AppCameraModel[]) => records?.find(each => each.id === id), [id]),
    ) ?? argument.camera
  const known = useValue(
    plans.known,
    useCallback((all: ReadonlyMap<string, KnownPlan>) => all.get(id), [id]),
  ) ?? { status: 'loading' }
  // Also for who comes back from a page that may have changed it.
  useEffect(() => void plans.load(id), [plans, id])
  return (
    <PageFrame title={camera.name} isName banner={<ModeBanner />}>
      <LoadableView
        value={known}
        failed={texts.planFailed}
        failedIcon={Receipt}
        onRetry={() => void plans.load(id)}
        skeleton={
          <ShaderProgressWidget>
            <div className={styles.block} style={{ height: '11rem' }} />
            <div className={styles.block} style={{ height: '6rem' }} />
            <div className={styles.block} style={{ height: '4.5rem' }} />
          </ShaderProgressWidget>
        }
      >
        {({ plan, upcoming }) => (
          <>
            <PlanHead camera={camera} plan={plan} upcoming={upcoming} />
            {plan && (
              <>
                <PlanUsage camera={camera} plan={plan} />
                <LiveViewPlan camera={camera} plan={plan} />
                <PlanCardRow camera={camera} plan={plan} />
              </>
            )}
            {hasPermission(camera, 'changeSubscription') && <Ways camera={camera} plan={plan} onRemoved={close} />}
          </>
        )}
      </LoadableView>
    </PageFrame>
  )
}

interface WaysProps {
  readonly camera: AppCameraModel
  readonly plan: CameraPlanModel | undefined
  readonly onRemoved: () => void
}

const running: readonly unknown[] = ['active', 'trialPeriod', 'downgradingActive']

/** Pausing stands before removing: nobody has to delete a camera to save money in winter. */
function Ways({ camera, plan, onRemoved }: WaysProps) {
  const router = useRouter()
  const status = plan?.cameraPlan?.status
  const remove = async () => {
    if ((await router.push(removeCameraRoute, { camera })) === 'removed') onRemoved()
  }
  return (
    <>
      {plan && running.includes(status) && (
        <LinkRow
          icon={Gift}
          name={texts.redeemCode}
          onOpen={() => void router.push(promoCodeFlowRoute, { camera, plan })}
          testId="plan_redeem"
        />
      )}
      {plan && (running.includes(status) || status === 'expiringActive' || status === 'reactivation') && (
        <LinkRow
          icon={PauseCircle}
          name={running.includes(status) ? texts.pausePlan : texts.changePause}
          hint={running.includes(status) ? texts.pausePlanHint : undefined}
          onOpen={() => void router.push(suspendRoute, { camera, plan })}
          testId="plan_pause"
        />
      )}
      <LinkRow icon={Trash2} name={texts.removeDevice} onOpen={() => void remove()} testId="removeCamera" />
    </>
  )
}
