import { CalendarDays, Camera } from 'lucide-react'
import { useRef, useState } from 'react'
import { AnalyticsUseCase } from '../../../diagnostics/analytics_use_case'
import { AppLogger } from '../../../diagnostics/app_logger'
import { DebugMode } from '../../../diagnostics/debug_mode'
import { useFeatureFlag } from '../../../diagnostics/feature_flags/use_feature_flag'
import { CamerasBloc } from '../../../domain/devices/cameras_bloc'
import { LocalCamerasUseCase } from '../../../domain/devices/stored_on_phone/local_cameras_use_case'
import { isLowOnLiveViewTime } from '../../../domain/live_view/use_is_live_view_time_low'
import { DevicePlansStore, type LoadableDevicePlan } from '../../../domain/plans/device_plans'
import { CardsUseCase, getDefaultPaymentCard } from '../../../domain/plans/payment_cards_use_case'
import {
  getAmountDueOnDate,
  getBillingPeriodPrice,
  getPlanRenewalStatus,
} from '../../../domain/plans/plan_price_and_status'
import { getPlanAndLiveViewPriceText } from '../../../domain/plans/price_texts'
import { SubscriptionsUseCase } from '../../../domain/plans/subscriptions_use_case'
import { useDependency, useRouter } from '../../../kernel/page_context'
import { useObservableValue } from '../../../kernel/state'
import { usePageVisibleEffect } from '../../../kernel/use_page_visible_effect'
import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import { hasPermission } from '../../../models/camera/device_access_rights'
import text from '../../../theme/text.module.css'
import { formatBillingDate, getDaysUntilDate } from '../../../utils/billing_dates'
import { getCurrentPhoneDate } from '../../../utils/calendar_periods'
import { formatMoney } from '../../../utils/money'
import { TextField } from '../../../widgets/fields/text_field'
import { ModeBanner } from '../../../widgets/frames/demo_mode_banner'
import { PageFrame } from '../../../widgets/frames/page_frame'
import { Icon } from '../../../widgets/icons/icon'
import { LinkRow } from '../../../widgets/setting_rows/link_row'
import { OutdatedDataBar } from '../../../widgets/states/loadable_view'
import {
  CenteredLoadingSpinner,
  createTryAgainAction,
  PlaceholderWidget,
} from '../../../widgets/states/placeholders_and_shimmering_skeletons'
import { useOnPageAbandoned } from '../analytics/use_on_page_abandoned'
import { cameraPlanInfoRoute } from '../plans_routes'
import { plansTexts as texts } from '../plans_texts'
import styles from './plans_page.module.css'

/** Lists the user's devices with their plans and prices, and the next charge. */
export default function PlansPage() {
  const router = useRouter()
  const analytics = useDependency(AnalyticsUseCase)
  const { records } = useDependency(LocalCamerasUseCase).cameras
  const bloc = useDependency(CamerasBloc)
  const plans = useDependency(DevicePlansStore)
  const all = useObservableValue(records)
  const planStates = useObservableValue(plans.byDevice)
  const hasListFailed = useObservableValue(bloc.container, ({ status }) => status === 'failed')
  const cameras = all?.filter(camera => hasPermission(camera, 'viewSubscription'))
  const ids = cameras?.map(({ id }) => id).join()
  const [hasFailed, setHasFailed] = useState(false)
  const [refreshCount, setRefreshCount] = useState(0)
  const isDebugged = useObservableValue(useDependency(DebugMode).isOn)
  const [deviceIdFilter, setDeviceIdFilter] = useState('')
  const hasPlanCards = useFeatureFlag('newSubscriptionOnboardingFlow')
  useOnPageAbandoned(() => analytics.track('Profile_Plan_Back'))

  const load = async (signal?: AbortSignal) => {
    if (!ids) return
    try {
      await plans.loadAll(ids.split(','), signal)
      setHasFailed(false)
    } catch (error) {
      if (signal?.aborted) return
      AppLogger.d(`Failed to get camera plan list ${error}`)
      setHasFailed(true)
    }
  }
  const visitSignal = useRef<AbortSignal>(undefined)
  usePageVisibleEffect(signal => {
    visitSignal.current = signal
    void load(signal)
  }, ids)
  const refresh = async () => {
    setRefreshCount(refreshCount + 1)
    // Aborted when another page opens: if the user changes a plan there, a late response would bring the old one back.
    await Promise.all([bloc.request.reload(), load(visitSignal.current)])
  }

  if (!cameras) {
    return (
      <PageFrame title={texts.plansTitle} banner={<ModeBanner />}>
        {hasListFailed ? (
          <PlaceholderWidget
            title={texts.devicesFailed}
            image={Camera}
            action={createTryAgainAction(() => void bloc.request.reload())}
          />
        ) : (
          <CenteredLoadingSpinner />
        )}
      </PageFrame>
    )
  }
  const isUnpaid = ({ id }: AppCameraModel) => planStates.get(id)?.data?.plan?.cameraPlan?.status === 'activeNotPaid'
  const shown = cameras
    .filter(({ id }) => !isDebugged || id.includes(deviceIdFilter.trim()))
    .toSorted((one, other) => Number(isUnpaid(other)) - Number(isUnpaid(one)))
  const plansOfUser = cameras.flatMap(({ id, modelName: category = '' }) => {
    const plan = planStates.get(id)?.data?.plan
    return plan ? { plan, category } : []
  })
  return (
    <PageFrame title={texts.plansTitle} banner={<ModeBanner />} onRefresh={refresh}>
      {cameras.length === 0 ? (
        <PlaceholderWidget
          title={all?.length ? texts.noOwnDevices : texts.noDevices}
          message={all?.length ? texts.noOwnDevicesHint : texts.noDevicesHint}
          image={Camera}
          ignoreConnectivity
        />
      ) : (
        <>
          {hasFailed && <OutdatedDataBar failed={texts.plansFailed} onRetry={() => void refresh()} />}
          {isDebugged && (
            <div className={styles.filter}>
              <TextField
                label={texts.filterByDeviceId}
                value={deviceIdFilter}
                inputMode="numeric"
                hasHelp={false}
                onValue={setDeviceIdFilter}
              />
            </div>
          )}
          <NextCharge
            refreshCount={refreshCount}
            plans={plansOfUser}
            isExpected={cameras.some(({ hasSubscription }) => hasSubscription)}
          />
          {hasPlanCards && <p className={`${styles.count} ${text.bodyMedium}`}>{texts.deviceCount(shown.length)}</p>}
          {shown.map(camera => (
            <LinkRow
              key={camera.id}
              name={camera.name}
              hint={[
                describePlan(planStates.get(camera.id), camera),
                isLowOnLiveViewTime(camera) && texts.fewLiveMinutes,
                isDebugged && camera.id,
              ]
                .filter(Boolean)
                .join(' · ')}
              isProblem={isUnpaid(camera)}
              onOpen={() => {
                analytics.track('Profile_Plan_Device Selected', { 'Device Model Name': camera.name })
                void router.push(cameraPlanInfoRoute, { camera })
              }}
              testId={`plans_${camera.name}`}
            />
          ))}
        </>
      )}
    </PageFrame>
  )
}

/**
 * Returns a short description of a plan, such as "Unlimited + · $15 a month". If the plan doesn't continue, describes
 * what will happen to it.
 */
function describePlan(planState: LoadableDevicePlan | undefined, camera: AppCameraModel): string {
  const plan = planState?.data?.plan
  if (!plan) return planState?.data ? texts.noPlan : (camera.subscriptionName ?? texts.planLoading)
  const { kind, day, resumesOn } = getPlanRenewalStatus(plan)
  const price = getBillingPeriodPrice(plan, camera.modelName ?? '')
  const name = plan.basicPlan?.displayName ?? ''
  if (kind === 'unpaid') return `${name} · ${texts.unpaidShort}`
  if (kind === 'paused')
    return `${name} · ${resumesOn ? texts.pausedUntil(formatBillingDate(resumesOn)) : texts.paused}`
  if (kind === 'pauses' && day) return `${name} · ${texts.pausesOn(formatBillingDate(day))}`
  if (price === undefined) return name
  return `${name} · ${getPlanAndLiveViewPriceText(plan, price)}`
}

interface NextChargeProps {
  readonly refreshCount: number
  readonly plans: Parameters<typeof getAmountDueOnDate>[2]
  /** Whether to keep the space free until the next charge has loaded, so that the devices below don't move. */
  readonly isExpected: boolean
}

/** Date and amount of the next charge to the default card. Hidden if there is none. */
function NextCharge({ refreshCount, plans, isExpected }: NextChargeProps) {
  const cards = useDependency(CardsUseCase)
  const subscriptions = useDependency(SubscriptionsUseCase)
  const [next, setNext] = useState<{ readonly day: Temporal.PlainDate; readonly cardId: string | undefined } | 'none'>()
  const load = async (signal: AbortSignal) => {
    const cardId = getDefaultPaymentCard(await cards.getCards(signal))?.cardId
    const day = await subscriptions.getNextPaymentDay(cardId)
    if (!signal.aborted) setNext(day ? { day, cardId } : 'none')
  }
  usePageVisibleEffect(signal => {
    load(signal).catch(error => AppLogger.d(`Failed to load next billing date: ${error}`))
  }, refreshCount)
  if (next === 'none' || (!next && !isExpected)) return null
  // Until the date has loaded, an invisible one takes up its space, whose height depends on the size of the text.
  const { day, cardId } = next ?? { day: getCurrentPhoneDate(), cardId: undefined }
  const days = getDaysUntilDate(day)
  const amount = getAmountDueOnDate(day, cardId, plans)
  return (
    <div className={styles.next} hidden={!next}>
      <Icon of={CalendarDays} />
      <p>
        <span className={text.bodyLarge}>{texts.nextCharge(formatBillingDate(day))}</span>
        <span className={text.bodyMedium}>
          {[amount !== undefined && formatMoney(amount), days >= 0 && texts.inDays(days)].filter(Boolean).join(' · ')}
        </span>
      </p>
    </div>
  )
}
