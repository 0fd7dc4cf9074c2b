import { TriangleAlert } from 'lucide-react'
import { useState } from 'react'
import { syncDevice } from '../../../cloud/api_calls/devices'
import { CloudProvider } from '../../../cloud/cloud_provider'
import { AnalyticsUseCase } from '../../../diagnostics/analytics_use_case'
import { CamerasBloc } from '../../../domain/devices/cameras_bloc'
import { LocalCamerasUseCase } from '../../../domain/devices/stored_on_phone/local_cameras_use_case'
import { DevicePlansStore } from '../../../domain/plans/device_plans'
import { hasSmallerPlan } from '../../../domain/plans/offered_plans'
import { AppFailure } from '../../../kernel/failure'
import { Feedback } from '../../../kernel/feedback'
import { useDependency, useRouter } from '../../../kernel/page_context'
import type { PageProps } from '../../../kernel/route'
import { hasMultiDeviceDiscount } from '../../../models/camera/camera_plan_model'
import { deviceBrandName, deviceTypeOf } from '../../../models/camera/device_kind'
import text from '../../../theme/text.module.css'
import { CheckBox } from '../../../widgets/fields/check_box'
import { ModeBanner } from '../../../widgets/frames/demo_mode_banner'
import { PageFrame } from '../../../widgets/frames/page_frame'
import { Icon } from '../../../widgets/icons/icon'
import { Button } from '../../../widgets/touch/button'
import { PlanAnalytics } from '../analytics/plan_analytics'
import { useOnPageAbandoned } from '../analytics/use_on_page_abandoned'
import { usePlanActions } from '../device_plan/use_plan_actions'
import { type CameraPlanInfoPageArgs, offboardingSurveyRoute, planChangeRoute } from '../plans_routes'
import { plansTexts as texts } from '../plans_texts'
import { getPauseOrRemovalReasonText } from './pause_or_removal_reasons'
import styles from './remove_camera_page.module.css'
import { useSendSurveyAnswer } from './use_send_survey_answer'

/** Shows what is lost when a device is removed, offers a smaller plan or a pause instead, and requires consent. */
export default function RemoveCameraPage({
  argument: { camera },
  close,
}: PageProps<CameraPlanInfoPageArgs, 'removed'>) {
  const router = useRouter()
  const analytics = useDependency(PlanAnalytics)
  const appAnalytics = useDependency(AnalyticsUseCase)
  const plan = useDependency(DevicePlansStore).of(camera.id).data?.plan
  const actions = usePlanActions(camera, plan)
  const removeDevice = useRemoval()
  const [hasAgreed, setHasAgreed] = useState(false)
  const [isRemoving, setIsRemoving] = useState(false)
  const kind = deviceTypeOf(camera.model)
  const kindTexts = texts.remove[kind]
  // Without a signal, the plan may be unknown. The page that opens then tells whether there is a smaller one.
  const hasSmallerPlans = kind === 'camera' && (!plan || hasSmallerPlan(plan))
  const canPause = actions.isRunning && !actions.isOnTrial
  const visit = useOnPageAbandoned(() => appAnalytics.track('Device_Remove_Confirm_Cancel'))

  const pause = async () => {
    if (await actions.pause()) close()
  }
  const remove = async () => {
    const reason = await router.push(offboardingSurveyRoute, { camera, action: 'deviceRemoval' })
    if (reason === undefined) return
    analytics.track('Device_Remove_Confirm_Success', camera, {
      'Device Model Name': camera.name,
      'Suspension Reason': getPauseOrRemovalReasonText(reason),
    })
    setIsRemoving(true)
    if (!(await removeDevice(camera, reason))) return setIsRemoving(false)
    analytics.trackOnPlan('data_plan_cancelled', camera, {
      imei: camera.id,
      plan_id: String(plan?.cameraPlan?.id ?? ''),
    })
    analytics.track('camera_removed', camera, {
      camera_brand: deviceBrandName(camera.model),
      camera_model: camera.modelName ?? '',
      camera_sw_version: '',
      camera_imei: camera.id,
      camera_serial_number: '',
    })
    visit.isDone = true
    close('removed')
  }
  return (
    <PageFrame
      title={texts.removeDevice}
      banner={<ModeBanner />}
      bottom={
        <>
          <Button look="filled" disabled={isRemoving} onClick={() => close()}>
            {kindTexts.keep}
          </Button>
          <Button
            tone="danger"
            disabled={!hasAgreed}
            isWorking={isRemoving}
            onClick={() => void remove()}
            data-testid="removeCameraOffboardingConfirm"
          >
            {texts.actionRemoveDevice}
          </Button>
        </>
      }
    >
      <section className={styles.part}>
        <h2 className={text.titleMedium}>{texts.removeLosesTitle(camera.name)}</h2>
        <ul className={text.bodyLarge}>
          {Object.values(kindTexts.losses).map(loss => (
            <li key={loss}>{loss}</li>
          ))}
        </ul>
        <p className={`${styles.warning} ${text.bodyLarge}`}>
          <Icon of={TriangleAlert} />
          {texts.removeIsFinal}
        </p>
        {camera.sharedWithCount > 0 && <p className={text.bodyLarge}>{texts.removeForEveryone}</p>}
        {kind === 'camera' && <p className={text.bodyLarge}>{texts.savePhotosFirst}</p>}
        {hasMultiDeviceDiscount(plan, camera.modelName ?? '') && (
          <p className={text.bodyMedium}>{texts.othersMayCostMore.removal}</p>
        )}
      </section>
      {camera.hasSubscription && (hasSmallerPlans || canPause) && (
        <section className={styles.part}>
          <h2 className={text.titleMedium}>{texts.removeInsteadTitle}</h2>
          <p className={text.bodyLarge}>
            {hasSmallerPlans
              ? texts.removeInstead[canPause ? 'smallerPlanOrPause' : 'smallerPlan']
              : texts.removeInstead.pause[kind]}
          </p>
          <div className={styles.ways}>
            {hasSmallerPlans && (
              <Button look="outlined" onClick={() => void router.push(planChangeRoute, { camera, action: 'update' })}>
                {texts.changePlan}
              </Button>
            )}
            {canPause && (
              <Button look="outlined" onClick={() => void pause()}>
                {texts.pausePlan}
              </Button>
            )}
          </div>
        </section>
      )}
      <div className={styles.consent} data-testid="removeCameraCheckbox">
        <CheckBox
          label={kindTexts.consent}
          isOn={hasAgreed}
          onChange={isOn => {
            analytics.track('Device_Remove_Confirm_Accept', camera, { 'Device Model Name': camera.name })
            setHasAgreed(isOn)
          }}
        />
      </div>
    </PageFrame>
  )
}

/** Returns a function that removes a device and resolves to whether it is gone. */
function useRemoval() {
  const cloud = useDependency(CloudProvider)
  const cameras = useDependency(CamerasBloc)
  const devices = useDependency(LocalCamerasUseCase)
  const sendReason = useSendSurveyAnswer()
  const feedback = useDependency(Feedback)

  return async ({ id, name }: CameraPlanInfoPageArgs['camera'], reason: number): Promise<boolean> => {
    feedback.clearMessage()
    void sendReason({ physicalDeviceIdentifier: id, actionType: 'DeviceRemoval', actionReason: reason })
    try {
      const action = { physicalDeviceIdentifier: id, actionHappenedMs: Date.now(), actionType: 'removed' } as const
      const refused = await cloud.send(syncDevice([action]))
      if (refused.length > 0) throw new AppFailure('refused', 'The device was not removed')
      return true
    } catch (error) {
      // Refused: the device may already be removed, by another phone or by a repeated request.
      if (AppFailure.from(error).kind === 'refused') await cameras.refreshItem(id)
      if (!devices.cameras.find(id)) return true
      feedback.showFailure(error, texts.notRemoved(name))
      return false
    } finally {
      // Reload the device even after an error: it may have been removed nevertheless.
      void cameras.refreshItem(id)
    }
  }
}
