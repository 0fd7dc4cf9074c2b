/*
 * Turns a bundle plan and the device it was opened for into a list of devices to pay for together.
 * The loader pairs the phone's matching cameras with their plans. The page then narrows that list
 * from offered to selectable to chosen, and derives the required count, the sum and the final
 * cameras from it on each render. The choice itself is kept only as a set of ids. Once enough
 * devices are selected, the user has to accept a notice before the receipt page opens.
 */
import { Camera } from 'lucide-react'
import { useState } from 'react'
import { useAsyncData } from '../../../cloud/use_async_data'
import { LocalCamerasUseCase } from '../../../domain/devices/stored_on_phone/local_cameras_use_case'
import { calculateBundlePrice, getAdditionalBundleDevicePrice } from '../../../domain/plans/bundle_price'
import { DevicePlansStore } from '../../../domain/plans/device_plans'
import { getPlanRenewalStatus } from '../../../domain/plans/plan_price_and_status'
import { Feedback } from '../../../kernel/feedback'
import { useDependency, useRouter } from '../../../kernel/page_context'
import type { PageProps } from '../../../kernel/route'
import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import type { CameraPlanModel } from '../../../models/camera/camera_plan_model'
import { hasPermission } from '../../../models/camera/device_access_rights'
import text from '../../../theme/text.module.css'
import { formatMoney } from '../../../utils/money'
import { CheckboxRow } from '../../../widgets/fields/radio_and_checkbox_rows'
import { NoticeDialog } from '../../../widgets/frames/confirmation_dialog'
import { PageFrame } from '../../../widgets/frames/page_frame'
import { LoadableView } from '../../../widgets/states/loadable_view'
import { PlaceholderWidget, ShaderProgressWidget } from '../../../widgets/states/placeholders_and_shimmering_skeletons'
import { Button } from '../../../widgets/touch/button'
import { type BundleConfigPageArguments, type PlanPurchasePageResult, subscriptionReceiptRoute } from '../plans_routes'
import { plansTexts as texts } from '../plans_texts'
import styles from './choice.module.css'

/**
 * Pairs a device with its plan. An undefined plan means that none of the loaded plans names this
 * device, and both checks below let such a device in.
 */
interface Candidate {
  readonly camera: AppCameraModel
  readonly plan: CameraPlanModel | undefined
}

/** Only devices without a plan, or with monthly billing, can share a bundle. */
const isBilledMonthly = ({ plan }: Candidate): boolean => !plan || plan.cameraPlan?.duration === 1
/**
 * An unpaid plan doesn't take a device off the list, it only disables its row. Without a plan the
 * status is undefined, which differs from 'activeNotPaid', so the device can join.
 */
const canJoin = ({ plan }: Candidate): boolean => plan?.cameraPlan?.status !== 'activeNotPaid'

/** Lets the user choose which other devices share a bundle (a plan for several devices) with this one. */
export default function BundleConfigPage({
  argument: { plan, camera: own },
}: PageProps<BundleConfigPageArguments, PlanPurchasePageResult>) {
  const router = useRouter()
  const feedback = useDependency(Feedback)
  const [candidates, reload] = useCandidates(plan.entry.deviceSubscriptionType)
  // Holds ids rather than candidates, so a selection still matches after a reload has produced new
  // objects. This device isn't part of the set, since `cameras` adds it separately.
  const [chosen, setChosen] = useState<ReadonlySet<string>>(new Set())

  // Empty while there is no data. A plan that isn't billed monthly removes the device here, while
  // an unpaid one stays in and is shown as disabled.
  const offered = (candidates.data ?? []).filter(each => each.camera.id !== own.id && isBilledMonthly(each))
  const ownCandidate = candidates.data?.find(({ camera }) => camera.id === own.id)
  // Also false when the loader left this device out, for example because the user may not change
  // its subscription. The explanation in the page body therefore checks `ownCandidate` too, and
  // appears only if the device was loaded but its billing rules it out.
  const isOwnOffered = ownCandidate !== undefined && isBilledMonthly(ownCandidate)
  // With a size of 3, the user has to pick 2 other devices if this one takes part, or 3 if it
  // doesn't. Missing bundle data counts as 0, which then requires 0 or 1 others.
  const size = plan.plan.bundleInfo?.bundlePrice?.basicCountOfCameraSubscriptionInBundle ?? 0
  // If this device can't be part of the bundle, the user has to choose another one in its place.
  const requiredCount = isOwnOffered ? Math.max(0, size - 1) : Math.max(1, size)
  // Filtering keeps the same candidate objects. The rows depend on that, because they look
  // themselves up in `members` with `includes`, and copies would make them all appear unselected.
  const selectable = offered.filter(canJoin)
  // Ignores selected devices that aren't available anymore.
  const members = selectable.filter(({ camera }) => chosen.has(camera.id))
  // This device leads the list if it takes part, and the others follow in loaded order, not in the
  // order of tapping. With 2 others selected the count is 3, and the bundle price is calculated
  // for that number.
  const cameras = [...(isOwnOffered ? [own] : []), ...members.map(({ camera }) => camera)]
  const count = cameras.length

  // Creates a new set, because React ignores an update that returns the same object. The updater
  // form starts from the latest selection, so quick successive taps don't overwrite each other.
  const toggle = (id: string, isOn: boolean) =>
    setChosen(previous => new Set(isOn ? [...previous, id] : [...previous].filter(each => each !== id)))
  const openReceipt = async () => {
    // The receipt opens only after the notice was accepted. A falsy result leaves the page and the
    // selection as they are.
    if (!(await feedback.dialog(NoticeDialog, texts.recalculation, { closesOnOutsideTap: false }))) return
    void router.push(subscriptionReceiptRoute, { kind: 'plan', plan, cameras, cameraPlanAction: 'update' })
  }
  // The status has to be checked first: while devices are still loading the list is empty too, and
  // the user would be told that there are too few of them.
  if (candidates.status === 'ready' && offered.length < requiredCount) {
    const title = texts.bundleTooFewDevices(size)
    return (
      <PageFrame title={plan.displayName} isName>
        <PlaceholderWidget image={Camera} title={title} message={texts.bundleTooFewDevicesText} ignoreConnectivity />
      </PageFrame>
    )
  }
  return (
    <PageFrame
      title={plan.displayName}
      isName
      bottom={
        <>
          {members.length >= requiredCount && (
            <p className={`${styles.sum} ${text.titleMedium}`} role="status">
              {texts.bundleSum(count, formatMoney(calculateBundlePrice(plan, count), plan.currencyCode))}
            </p>
          )}
          <Button
            look="filled"
            disabled={candidates.status !== 'ready' || members.length < requiredCount}
            onClick={() => void openReceipt()}
          >
            {texts.actionNext}
          </Button>
        </>
      }
    >
      <LoadableView
        value={candidates}
        failed={texts.devicesFailed}
        failedIcon={Camera}
        onRetry={() => void reload()}
        skeleton={
          <ShaderProgressWidget>
            <div className={styles.block} />
            <div className={styles.block} />
          </ShaderProgressWidget>
        }
      >
        {() => (
          <>
            {ownCandidate && !isOwnOffered && (
              <p className={`${styles.tip} ${text.bodyMedium}`}>{texts.notInBundle(own.name)}</p>
            )}
            <p className={`${styles.tip} ${text.bodyMedium}`}>
              {texts.bundleTip(
                requiredCount,
                formatMoney(getAdditionalBundleDevicePrice(plan) ?? 0, plan.currencyCode),
              )}
            </p>
            {isOwnOffered && (
              <CheckboxRow label={own.name} second={imeiText(own)} isOn isDisabled onChange={() => {}} />
            )}
            {selectable.length > 1 && (
              <CheckboxRow
                label={texts.selectAll}
                second={texts.selectedCount(members.length)}
                isStrong
                isOn={members.length === selectable.length}
                isPartlySelected={members.length > 0 && members.length < selectable.length}
                onChange={isOn => setChosen(new Set(isOn ? selectable.map(({ camera }) => camera.id) : []))}
              />
            )}
            {offered.map(candidate => (
              <CheckboxRow
                key={candidate.camera.id}
                label={candidate.camera.name}
                second={<About {...candidate} />}
                isOn={members.includes(candidate)}
                isDisabled={!canJoin(candidate)}
                onChange={isOn => toggle(candidate.camera.id, isOn)}
              />
            ))}
          </>
        )}
      </LoadableView>
    </PageFrame>
  )
}

/**
 * Passes a missing IMEI on instead of building a label without a number. `About` filters such a
 * line out.
 */
const imeiText = ({ imei }: AppCameraModel) => imei && `${texts.imei} ${imei}`

/** Shows a device's current plan, and its IMEI to tell devices with the same name apart. */
function About({ camera, plan }: Candidate) {
  const isEnding = plan !== undefined && getPlanRenewalStatus(plan).kind === 'pauses'
  // Unpaid comes before ending, because it is the reason why the row is disabled. A device without
  // a plan yields undefined here, so only its IMEI line is left.
  const planText = !canJoin({ camera, plan })
    ? texts.unpaid
    : isEnding
      ? texts.reactivatedInBundle
      : plan?.basicPlan?.displayName
  return [planText, imeiText(camera)].filter(Boolean).map(line => (
    <span key={line} className={styles.line}>
      {line}
    </span>
  ))
}

/** Loads the devices whose models can share the bundle, with their plans. */
function useCandidates(categories: readonly string[]) {
  const devices = useDependency(LocalCamerasUseCase)
  const plans = useDependency(DevicePlansStore)
  // Filters by permission and model before loading, so plans are requested only for devices that
  // the bundle could contain. A missing list of records counts as empty.
  const load = async (signal: AbortSignal): Promise<readonly Candidate[]> => {
    const cameras = (devices.cameras.records.value ?? []).filter(
      camera => hasPermission(camera, 'changeSubscription') && categories.includes(camera.modelName ?? ''),
    )
    const ids = cameras.map(({ id }) => id)
    const loadedPlans = await plans.loadAll(ids, signal)
    // Goes through the cameras rather than the plans, so devices without a plan are kept and the
    // order of the cameras is preserved.
    return cameras.map(camera => ({
      camera,
      plan: loadedPlans.find(({ cameraPlan }) => cameraPlan?.physicalDeviceIdentifier === camera.id),
    }))
  }
  return useAsyncData(load, { freshForMs: Number.POSITIVE_INFINITY })
}
