import { CalendarDays, Camera } from 'lucide-react'
import { useState } from 'react'
import { useAsyncData } from '../../../cloud/use_async_data'
import { useServerData } from '../../../cloud/use_server_data'
import { AnalyticsUseCase } from '../../../diagnostics/analytics_use_case'
import { DebugMode } from '../../../diagnostics/debug_mode'
import { useFeatureFlag } from '../../../diagnostics/feature_flags/use_feature_flag'
import { CamerasBloc } from '../../../domain/devices/cameras_bloc'
import { LocalCamerasUseCase } from '../../../domain/devices/stored_on_phone/local_cameras_use_case'
import { useLoadDevicesIfMissing } from '../../../domain/devices/use_device'
import { isLowOnLiveViewTime } from '../../../domain/live_view/use_is_live_view_time_low'
import { DevicePlansStore } from '../../../domain/plans/device_plans'
import type { CurrentAndUpcomingPlan } from '../../../domain/plans/device_plans_db_provider'
import { CardsUseCase, getDefaultPaymentCard } from '../../../domain/plans/payment_cards_use_case'
import {
  getAmountDueOnDate,
  getBillingPeriodPrice,
  getPlanRenewalStatus,
  isPlanRenewed,
} from '../../../domain/plans/plan_price_and_status'
import { getPlanAndLiveViewPriceText } from '../../../domain/plans/price_texts'
import { SubscriptionsUseCase } from '../../../domain/plans/subscriptions_use_case'
import { useDependency, useDisposable, useRouter } from '../../../kernel/page_context'
import { ServerDataByKey } from '../../../kernel/server_data_by_key'
import { useObservableValue } from '../../../kernel/state'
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
  const plansByDevice = useObservableValue(plans.byDevice)
  useLoadDevicesIfMissing()
  const hasListFailed = useObservableValue(bloc.container, ({ status }) => status === 'failed')
  const cameras = all?.filter(camera => hasPermission(camera, 'viewSubscription'))
  const plansRequest = useDisposable(
    () =>
      new ServerDataByKey(
        (ids: readonly string[], signal) => plans.loadAll(ids, signal),
        ids => ids.join(),
        { endsWhenHidden: true },
      ),
  ).of(cameras?.map(({ id }) => id) ?? [])
  const { status: plansStatus } = useServerData(plansRequest)
  const [nextCharge, reloadNextCharge] = useNextCharge()
  const isDebugged = useObservableValue(useDependency(DebugMode).isOn)
  const [deviceIdFilter, setDeviceIdFilter] = useState('')
  const hasPlanCards = useFeatureFlag('newSubscriptionOnboardingFlow')
  useOnPageAbandoned(() => analytics.track('Profile_Plan_Back'))

  const refresh = async () => {
    await Promise.all([bloc.request.reload(), plansRequest.reload(), reloadNextCharge()])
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
  const isUnpaid = ({ id }: AppCameraModel) => plansByDevice.get(id)?.plan?.cameraPlan?.status === 'activeNotPaid'
  const shown = cameras
    .filter(({ id }) => !isDebugged || id.includes(deviceIdFilter.trim()))
    .toSorted((one, other) => Number(isUnpaid(other)) - Number(isUnpaid(one)))
  const willBeCharged = ({ id, hasSubscription }: AppCameraModel) => {
    const plan = plansByDevice.get(id)?.plan
    return plan ? isPlanRenewed(plan) : hasSubscription
  }
  const plansOfUser = cameras.flatMap(({ id, modelName: category = '' }) => {
    const plan = plansByDevice.get(id)?.plan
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
          {plansStatus === 'failed' && <OutdatedDataBar failed={texts.plansFailed} onRetry={() => void refresh()} />}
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
            next={nextCharge.data}
            plans={plansOfUser}
            isExpected={nextCharge.status === 'loading' && cameras.some(willBeCharged)}
          />
          {hasPlanCards && <p className={`${styles.count} ${text.bodyMedium}`}>{texts.deviceCount(shown.length)}</p>}
          {shown.map(camera => (
            <LinkRow
              key={camera.id}
              name={camera.name}
              hint={[
                describePlan(plansByDevice.get(camera.id), camera),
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
function describePlan(loaded: CurrentAndUpcomingPlan | undefined, camera: AppCameraModel): string {
  const plan = loaded?.plan
  if (!plan) return loaded ? texts.noPlan : (camera.subscriptionName ?? texts.planLoading)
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

/** Returns the day on which the default card is charged next, with a function that reloads it. */
function useNextCharge() {
  const cards = useDependency(CardsUseCase)
  const subscriptions = useDependency(SubscriptionsUseCase)
  return useAsyncData(async signal => {
    const cardId = getDefaultPaymentCard(await cards.getCards(signal))?.cardId
    return { cardId, day: await subscriptions.getNextPaymentDay(cardId) }
  })
}

interface NextChargeProps {
  readonly next: ReturnType<typeof useNextCharge>[0]['data']
  readonly plans: Parameters<typeof getAmountDueOnDate>[2]
  /** Whether to keep the space free until the next charge has loaded, so that the devices below don't move. */
  readonly isExpected: boolean
}

/** Date and amount of the next charge to the default card. Hidden if there is none, or if it's unknown. */
function NextCharge({ next, plans, isExpected }: NextChargeProps) {
  if (next ? !next.day : !isExpected) return null
  // Until the date has loaded, an invisible one takes up its space, whose height depends on the size of the text.
  const { day = getCurrentPhoneDate(), cardId } = next ?? {}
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
