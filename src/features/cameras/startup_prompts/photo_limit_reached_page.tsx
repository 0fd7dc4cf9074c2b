import { ImageDown, X } from 'lucide-react'
import { useEffect, useEffectEvent, useState } from 'react'
import type { LowRemainingPhotoModel } from '../../../cloud/api_calls/low_photos'
import { AnalyticsUseCase } from '../../../diagnostics/analytics_use_case'
import { LocalCamerasUseCase } from '../../../domain/devices/stored_on_phone/local_cameras_use_case'
import { NextLargerPlanFinder } from '../../../domain/plans/next_larger_plan_finder'
import { PurchaseProcessor } from '../../../domain/plans/purchases'
import { commonTexts } from '../../../kernel/common_texts'
import { useBackHandler, useDependency, useRouter } from '../../../kernel/page_context'
import type { PageProps } from '../../../kernel/route'
import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import { hasPermission } from '../../../models/camera/device_access_rights'
import { hasInternalStorage } from '../../../models/camera/device_kind'
import type { PlanCardModel } from '../../../models/plans/plan_card'
import { getBillingDateFromEpochMs } from '../../../utils/billing_dates'
import { formatDate } from '../../../utils/date_formats'
import { waitForResultOrTimeout } from '../../../utils/wait_for_result_or_timeout'
import { AppBarButton } from '../../../widgets/frames/app_bar'
import { PageFrame } from '../../../widgets/frames/page_frame'
import { PlaceholderWidget } from '../../../widgets/states/placeholders_and_shimmering_skeletons'
import { Button } from '../../../widgets/touch/button'
import { openPlanChangePage } from '../../plans/plans_api'
import { LowRemainingPhotosUseCase } from '../low_remaining_photos_use_case'
import { lowRemainingPhotosTexts as texts } from './low_remaining_photos_texts'

/** If the next camera isn't found by then, the page closes. The app warns about that camera at its next start. */
const nextCameraLimitMs = 2000

/**
 * Warns that a camera's plan is running out of photos. When the user closes the warning, the page shows the next camera
 * with this problem, if there is one.
 */
export default function PhotoLimitReachedPage({ argument, close }: PageProps<LowRemainingPhotoModel>) {
  const lowPhotos = useDependency(LowRemainingPhotosUseCase)
  const analytics = useDependency(AnalyticsUseCase)
  const localCameras = useDependency(LocalCamerasUseCase)
  const router = useRouter()
  const purchases = useDependency(PurchaseProcessor)
  const [low, setLow] = useState(argument)
  const [isLoading, setIsLoading] = useState(false)

  useEffect(() => {
    void lowPhotos.acknowledge(low)
    analytics.track('Low Media Count', { camera_name: low.cameraName })
  }, [lowPhotos, analytics, low])
  const showNext = async () => {
    if (isLoading) return
    setIsLoading(true)
    const next = await waitForResultOrTimeout(lowPhotos.next(), nextCameraLimitMs)
    if (!next || next.physicalDeviceIdentifier === low.physicalDeviceIdentifier) return close()
    setLow(next)
    setIsLoading(false)
  }
  useBackHandler(true, () => void showNext())

  const camera = localCameras.cameras.find(low.physicalDeviceIdentifier)
  const canUpgrade = camera !== undefined && hasPermission(camera, 'changeSubscription')
  const nextPlan = useNextPlan(canUpgrade ? camera : undefined)
  const upgrade = async (planCard?: PlanCardModel) => {
    if (!camera) return
    // Continue with the next camera even if the bank still has to confirm the payment. The plan may already be paid, so
    // it must not be offered again.
    if (
      (await openPlanChangePage(router, { camera, action: 'upgrade', planCard })) ||
      purchases.isPlanOrdered(camera.id)
    )
      await showNext()
  }

  const storage = camera && hasInternalStorage(camera.model) ? 'internal' : 'sdCard'
  const date = formatDate(getBillingDateFromEpochMs(low.expirationUnixDatetime * 1000))
  // Other plans get new photos on another date, or not at all.
  const isRenewedThen = camera?.subscription?.subscriptionStatus === 'active' && camera.subscription.duration === 1
  return (
    <PageFrame
      title={texts.photoLimitTitle}
      hasBack={false}
      actions={<AppBarButton icon={X} label={commonTexts.actionClose} onTap={() => void showNext()} />}
      bottom={
        <>
          {nextPlan && (
            <Button look="filled" disabled={isLoading} onClick={() => void upgrade(nextPlan)}>
              {texts.photoLimitUpgradeTo(nextPlan.displayName)}
            </Button>
          )}
          {canUpgrade && (
            <Button look={nextPlan ? 'outlined' : 'filled'} disabled={isLoading} onClick={() => void upgrade()}>
              {nextPlan ? texts.actionSeePlans : texts.actionUpgrade}
            </Button>
          )}
          <Button look={canUpgrade ? 'text' : 'filled'} isWorking={isLoading} onClick={() => void showNext()}>
            {texts.actionAcknowledge}
          </Button>
        </>
      }
    >
      <PlaceholderWidget
        image={ImageDown}
        title={texts.photoLimitMessage(low.leftAmount, low.cameraName)}
        message={
          isRenewedThen
            ? texts.photoLimitRenewal[storage](date)
            : `${texts.photoLimitUntil(date)} ${texts.photoLimitNote[storage]}`
        }
        ignoreConnectivity
      />
    </PageFrame>
  )
}

/** The next larger plan of a device. Undefined until it's loaded, or if there is none. */
function useNextPlan(camera: AppCameraModel | undefined): PlanCardModel | undefined {
  const nextPlans = useDependency(NextLargerPlanFinder)
  const [found, setFound] = useState<{ readonly id: string; readonly plan: PlanCardModel | undefined }>()
  const id = camera?.id
  const find = useEffectEvent(() => (camera ? nextPlans.find(camera) : undefined))
  useEffect(() => {
    let isCurrent = true
    if (id !== undefined) void find()?.then(plan => isCurrent && setFound({ id, plan }))
    return () => {
      isCurrent = false
    }
  }, [id])
  return found?.id === id ? found?.plan : undefined
}
