import { AnalyticsUseCase } from '../../../diagnostics/analytics_use_case'
import { BasicAnalyticsUseCase } from '../../../diagnostics/basic_analytics_use_case'
import { CurrentUserProvider } from '../../../diagnostics/current_user'
import { Gatekeeper } from '../../../diagnostics/feature_flags/gatekeeper'
import { LocalCamerasUseCase } from '../../../domain/devices/stored_on_phone/local_cameras_use_case'
import type {
  AddPaymentCardAnalyticsStep,
  PlanPurchaseAnalyticsStep,
  PlanPurchaseForAnalytics,
  PurchaseDuringSetupReporter,
} from '../../../domain/plans/purchase_reporters'
import { provideWhileFlowIsOpen } from '../../../kernel/scope'
import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import type { ActivationModel } from '../../../models/camera/device_activation_model'
import { isResumedDeviceSetup } from '../card/resumed_setup_analytics_names'
import { DeviceOnboardingAnalyticsUseCase, describeHowDeviceSetupStarted } from '../onboarding_analytics'
import { onboardingFlow } from '../onboarding_routes'
import { getLiveViewBuyingDecision, getPaymentCardUpdateEventNames } from '../purchase_events'

type Choosing =
  '' | '_Back' | `_Error${'' | '_Back' | '_Try Again'}` | '_Select Device' | `_Different Model Selected${Answer}`
type Answer = '' | '_Continue' | '_Cancel'
type Moving =
  | ''
  | '_Error'
  | '_Error_Try Again'
  | '_Error_Cancel'
  | '_Confirm'
  | '_Success'
  | '_Completed'
  | `_Transfer Error${'' | '_Try Again' | '_Cancel'}`
  | '_Keep Suspended'
  | ` with ${'Suspension' | 'Suspended'} Completed`
  | '_Activate'
  | '_Reactivate'
type Copying =
  | `Device Settings_Error${'' | '_Try Again'}`
  | `Update Location and Direction${'' | '_Error' | '_Error_Try Again' | '_Error_Edit Manually'}`
  | `View Imported Settings${'' | '_Cancel'}`
  | 'Success_Go to Home'

type ReplacementEvent = `Replace Device${Choosing}` | `Import Plan${Moving}` | 'Purchase Plan' | `Import All_${Copying}`

/**
 * The first part of the names of analytics events about a purchase. Depends on what the user does with the old
 * device's plan, and on whether they want live view.
 */
const purchaseNameStarts = {
  'Import Plan': {
    plain: 'Import Plan without Live View',
    without: 'Import Plan without Live View',
    included: 'Import Plan with Live View',
  },
  'Import Plan_Activate': {
    plain: 'Import Plan_Activate',
    without: 'Import Plan_Activate without Live View',
    included: 'Import Plan_Activate with Live View',
  },
  'Import Plan_Reactivate': {
    plain: 'Import Plan_Reactivate',
    without: 'Import Plan_Reactivate without Live view',
    included: 'Import Plan_Reactivate with Live view',
  },
  'Purchase Plan': {
    plain: 'Purchase Plan',
    without: 'Purchase Plan without Live View',
    included: 'Purchase Plan with Live View',
  },
} as const

type PlanDecision = keyof typeof purchaseNameStarts

const isPlanDecision = (event: string): event is PlanDecision => event in purchaseNameStarts

/** Events whose names never contain “without Live View”. */
const shortNames = /^(Import Plan_Activate (Cancel|Confirm|Failed.*)|Purchase Plan Load Receipt Error_.*)$/

/** Returns the special name that a purchase event has during a device replacement, if there is one. */
export function getDeviceReplacementPurchaseEventName(
  decision: PlanDecision,
  step: PlanPurchaseAnalyticsStep,
  choice: PlanPurchaseForAnalytics,
): string | undefined {
  const liveView = getLiveViewBuyingDecision(choice)
  if (step === 'Offer')
    return decision === 'Import Plan' && choice.hasLiveView
      ? 'Import Plan_Live View'
      : purchaseNameStarts[decision][liveView]
  const isOfReceipt = /^(Cancel|Confirm|Success|Failed|Failed_Try Again|Completed)$/.test(step)
  const isOfPrice = step.startsWith('Load Receipt Error') && decision !== 'Import Plan'
  const isOfCode = step.startsWith('Promocode') && (decision === 'Purchase Plan' || decision === 'Import Plan_Activate')
  if (!isOfReceipt && !isOfPrice && !isOfCode) return undefined
  const isRetry = decision === 'Import Plan_Reactivate' && step === 'Failed_Try Again'
  const isShort = isRetry || (liveView === 'without' && shortNames.test(`${decision} ${step}`))
  return `${purchaseNameStarts[decision][isShort ? 'plain' : liveView]}_${step}`
}

/** Splits a name into words: "activeNotPaid" becomes "Active Not Paid". */
const asWords = (name: string): string =>
  name.replace(/^./, first => first.toUpperCase()).replace(/([a-z])([A-Z])/g, '$1 $2')

/** Tracks the replacement of a device. */
export class DeviceReplacementAnalyticsUseCase implements PurchaseDuringSetupReporter {
  static readonly provided = provideWhileFlowIsOpen(
    onboardingFlow,
    get =>
      new DeviceReplacementAnalyticsUseCase(
        new BasicAnalyticsUseCase(get(AnalyticsUseCase), () => get(CurrentUserProvider).forAnalytics()),
        get(Gatekeeper),
        get(LocalCamerasUseCase),
        get(DeviceOnboardingAnalyticsUseCase),
      ),
  )

  #device: ActivationModel | undefined
  /** Kept because the list of devices no longer contains the old device once its plan has moved. */
  #oldDevice: AppCameraModel | undefined
  #decision: PlanDecision = 'Import Plan'

  constructor(
    private readonly analytics: BasicAnalyticsUseCase,
    private readonly gatekeeper: Pick<Gatekeeper, 'isOn'>,
    private readonly devices: Pick<LocalCamerasUseCase, 'cameras'>,
    private readonly setUp: PurchaseDuringSetupReporter,
  ) {}

  /**
   * Sets the new device, whose data is added to all events. When the user has selected the old device, call this
   * again with the old device in `device.replaced`.
   */
  begin(device: ActivationModel): void {
    this.#device = device
    const oldId = device.replaced?.physicalDeviceIdentifier
    const oldDevice = this.devices.cameras.find(oldId ?? '')
    if (oldDevice || oldId !== this.#oldDevice?.id) this.#oldDevice = oldDevice
    this.analytics.setDevice(device)
  }

  track(event: ReplacementEvent): void {
    if (isPlanDecision(event)) this.#decision = event
    this.#send(event)
  }

  reportStep(step: PlanPurchaseAnalyticsStep, choice: PlanPurchaseForAnalytics): boolean {
    const event = getDeviceReplacementPurchaseEventName(this.#decision, step, choice)
    if (!event) return this.setUp.reportStep(step, choice)
    this.#send(event)
    return true
  }

  reportCard(step: AddPaymentCardAnalyticsStep, isNew: boolean): boolean {
    const isCounted = isResumedDeviceSetup(this.#device?.activationMode) || this.gatekeeper.isOn('newOnboardingFlow')
    if (isNew || !isCounted) return this.setUp.reportCard(step, isNew)
    for (const name of getPaymentCardUpdateEventNames(step)) this.#send(name)
    return true
  }

  #send(event: string): void {
    const device = this.#device
    const old = this.#oldDevice
    const status = old?.subscription?.subscriptionStatus
    const properties = {
      ...(device && { 'IMEI Number (new device)': device.imei }),
      ...(old && { 'IMEI Number (old device)': old.imei }),
      ...(status && { 'Old Device Subscription Status': asWords(status) }),
      'Flow Type': describeHowDeviceSetupStarted(device),
    }
    void this.analytics.trackEvent(event, properties, { isReplacementFlow: true })
  }
}
