import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { Gatekeeper } from '../../diagnostics/feature_flags/gatekeeper'
import type { AnalyticsProperties } from '../../diagnostics/product_analytics'
import type {
  AddPaymentCardAnalyticsStep,
  PlanPurchaseAnalyticsStep,
  PlanPurchaseForAnalytics,
  PurchaseDuringSetupReporter,
} from '../../domain/plans/purchase_reporters'
import { provideWhileFlowIsOpen } from '../../kernel/scope'
import type { ActivationModel, WayToResumeSetup } from '../../models/camera/device_activation_model'
import { deviceKindName, is360Camera } from '../../models/camera/device_kind'
import type { Model } from '../../models/camera/product_model_and_device_type'
import type { PlanCardModel } from '../../models/plans/plan_card'
import type { ActivationEvent } from './activation/activation_use_case'
import { isResumedDeviceSetup, resumedSetupAnalyticsNames } from './card/resumed_setup_analytics_names'
import {
  type ActivationFailureEventNameSuffix,
  type DeviceActivationFailureReason,
  type EventNamesBySetupMethod,
  getActivationFailureEventNames,
  getResumedSetupEventName,
  type OnboardingAnalyticsEvent,
  onboardingAnalyticsEventNames,
} from './onboarding_events'
import { onboardingFlow } from './onboarding_routes'
import {
  getLiveViewPurchaseEventNames,
  getOnboardingPurchaseEventNames,
  getPaymentCardFormEventNames,
  isPaymentCardSaveEvent,
} from './purchase_events'

export const describeHowDeviceSetupStarted = (device: ActivationModel | undefined): string =>
  resumedSetupAnalyticsNames[device?.activationMode as WayToResumeSetup] ??
  (device?.isManualEntry ? 'Manual IMEI' : 'Scan QR')

export const formatPlanNameForAnalytics = (card: PlanCardModel): string => `${card.duration} ${card.displayName}`

/**
 * Purchase steps for which the old onboarding flow sends the same analytics event as a purchase outside of
 * onboarding. For some of these steps, it also sends an additional onboarding event.
 */
const generalSteps = /^(Cancel|Confirm|Promocode|Load Receipt Error.*|Success|Failed)$/

/** Sends the analytics events for the setup of a device. Their names depend on how the user started the setup. */
export class DeviceOnboardingAnalyticsUseCase implements PurchaseDuringSetupReporter {
  static readonly provided = provideWhileFlowIsOpen(
    onboardingFlow,
    get => new DeviceOnboardingAnalyticsUseCase(get(AnalyticsUseCase), get(Gatekeeper)),
  )

  #device: ActivationModel | undefined
  #isImeiTyped = false

  constructor(
    private readonly analytics: Pick<AnalyticsUseCase, 'track'>,
    private readonly gatekeeper: Pick<Gatekeeper, 'isOn'>,
  ) {}

  /** Sets the device that the following events are about. */
  begin(device: ActivationModel): void {
    this.#device = device
    this.#isImeiTyped = device.isManualEntry
  }

  /**
   * Sets whether the user types the IMEI instead of scanning the QR code. Call this before `begin`, while the device
   * isn't known yet.
   */
  setImeiTyped(isTyped: boolean): void {
    this.#isImeiTyped = isTyped
  }

  track(event: OnboardingAnalyticsEvent | EventNamesBySetupMethod, more: AnalyticsProperties = {}): void {
    const names: EventNamesBySetupMethod = typeof event === 'string' ? onboardingAnalyticsEventNames[event] : event
    this.#send(names, { ...this.#flowProperties(names), ...more })
  }

  /** Tracks whether the carrier has activated the SIM card. */
  trackCarrierResult(isActivated: boolean): void {
    const oldFlowProperties = {
      ...(this.#device && { 'IMEI Number entered by the user': this.#device.imei }),
      Action: isActivated ? 'Success' : 'Failed',
    }
    this.track(isActivated ? 'carrierActivated' : 'carrierFailed', this.#isNewFlow ? {} : oldFlowProperties)
  }

  /**
   * Tracks that the user leaves the page while the activation continues. `isReactivation`: whether the user has opened
   * the page to activate the SIM card again.
   */
  trackHidden(event: ActivationEvent, isReactivation: boolean): void {
    if (isReactivation) {
      if (event === 'currentStateCheck') this.analytics.track('Reactivate_Hide', fromCard)
    } else if (event === 'cameraActivation') {
      this.track('carrierActivatedHidden', { ...this.#cameraShape, 'Onboarding Type': 'New Device' })
    } else if (event === 'currentStateCheck' || event === 'carrierActivation') this.track('carrierHidden')
    else if (event === 'cameraAwaiting') this.track('powerOnHidden')
    else if (event === 'complete') this.track('registeredHidden')
  }

  /**
   * Tracks the offer to copy another camera's settings, and the user's choice. Only the old onboarding flow tracks
   * this.
   */
  trackImportOffer(step: '' | '_Next' | '_Skip', model: Model): void {
    if (this.#isNewFlow) return
    this.analytics.track(`Import Settings${step}`, model === 'other' ? {} : { 'Device Model ID': String(model) })
  }

  /** Tracks that the device works. The new onboarding flow has no special event for a SIM card that works again. */
  trackActivated(isReactivation: boolean): void {
    this.track('registered')
    if (isReactivation && !this.#isNewFlow) this.analytics.track('Reactivate_Success', fromCard)
  }

  /**
   * Tracks that the activation has stopped because of a problem, and what the user does about it. `isNewPage`: whether
   * the page belongs to the new onboarding flow, which only cameras have.
   */
  trackProblem(
    problem: DeviceActivationFailureReason,
    step: ActivationFailureEventNameSuffix,
    isNewPage: boolean,
  ): void {
    const names = getActivationFailureEventNames(problem, step, isNewPage)
    const isAnswer = step !== '' && step !== '_Try Again'
    const isOwned = problem === 'cameraAddedToUser' || problem === 'cameraAddedToAnotherUser'
    if (!names.now) this.track(names, isResumedDeviceSetup(this.#device?.activationMode) ? {} : this.#cameraShape)
    else if (isOwned) this.#send(names, { 'Flow Type': this.#entryType, ...(isAnswer && this.#cameraShape) })
    else {
      const isOfCarrier = names.now.startsWith('Carrier Activation')
      const isDetailed = isAnswer && (isOfCarrier || (problem === 'deviceActivationTimedOut' && step === '_Cancel'))
      this.track(names, isDetailed ? { ...this.#cameraShape, 'Onboarding Type': 'New Device' } : {})
    }
  }

  reportStep(step: PlanPurchaseAnalyticsStep, choice: PlanPurchaseForAnalytics): boolean {
    const names = getOnboardingPurchaseEventNames(step, choice)
    if (!names) return false
    // Setups that were resumed with "Add to Quarrow Cam" track which tab of plans (monthly or yearly) the user opens,
    // but not which plan they choose. All other setups track the chosen plan, but not the tab.
    const isAdded = this.#device?.activationMode === 'onboardResumeAddToQuarrowCam'
    if (/^(Monthly|Yearly)/.test(step) && isAdded !== step.endsWith(' Tab')) return true
    this.track(names, this.#stepProperties(step, choice))
    const withLiveView = this.#device?.activationMode === 'onboard' && getLiveViewPurchaseEventNames(step, choice)
    if (withLiveView) this.track(withLiveView, this.#cameraShape)
    return this.#isNewFlow || !generalSteps.test(step)
  }

  reportCard(step: AddPaymentCardAnalyticsStep, isNew: boolean): boolean {
    const mode = this.#device?.activationMode
    for (const names of getPaymentCardFormEventNames(step, isNew, mode)) {
      this.track(names, isPaymentCardSaveEvent(names) ? { 'Add Card Status': step } : {})
    }
    return this.#isNewFlow || isNew || isResumedDeviceSetup(mode)
  }

  #send(names: EventNamesBySetupMethod, properties: AnalyticsProperties): void {
    const name = this.#nameOf(names)
    if (!name) return
    const device = this.#device
    this.analytics.track(name, {
      ...(device && { 'IMEI Number': device.imei, 'Device Type': deviceKindName(device.model) }),
      ...properties,
    })
  }

  #stepProperties(
    step: PlanPurchaseAnalyticsStep,
    { card, isCodeAccepted }: PlanPurchaseForAnalytics,
  ): AnalyticsProperties {
    if (step.startsWith('Promocode_') && !this.#isNewFlow) {
      const isResumed = (this.#device?.activationMode ?? '') in resumedSetupAnalyticsNames
      const action = `Promocode ${isCodeAccepted ? 'success' : 'failed'}`
      return { ...(step === 'Promocode_Apply' && !isResumed && { Action: action }), ...fromCard }
    }
    if (step === 'Completed') {
      return {
        ...(card && { 'Plan Selected': formatPlanNameForAnalytics(card) }),
        'Device Model': this.#device?.category ?? '',
      }
    }
    if (!card) return {}
    if (step === 'Monthly' || step === 'Yearly') return { 'Plan Name': formatPlanNameForAnalytics(card) }
    const isChosen =
      /^(Next|Success|Keep This Plan|Continue to Switch)$/.test(step) || (step === 'Failed' && !this.#isNewFlow)
    return isChosen ? { 'Plan Selected': formatPlanNameForAnalytics(card) } : {}
  }

  #nameOf({ now, scanned, typed, resumed }: EventNamesBySetupMethod): string | undefined {
    if (this.#isNewFlow && now) return now
    const buttonName = resumedSetupAnalyticsNames[this.#device?.activationMode as WayToResumeSetup]
    if (!buttonName) return this.#isImeiTyped ? typed : scanned
    return getResumedSetupEventName(buttonName, resumed)
  }

  /** The device type for events that only distinguish 360° cameras from all other devices. */
  get #cameraShape(): AnalyticsProperties {
    return { 'Device Type': is360Camera(this.#device?.model ?? 'other') ? '360 degree' : 'Non 360 degree' }
  }

  get #entryType(): string {
    return this.#isImeiTyped ? 'Manual IMEI' : 'Scan QR'
  }

  get #isNewFlow(): boolean {
    return this.gatekeeper.isOn('newOnboardingFlow')
  }

  #flowProperties({ now, hasSource }: EventNamesBySetupMethod): AnalyticsProperties {
    const device = this.#device
    if (!this.#isNewFlow || !now) {
      const mode = device?.activationMode
      return mode === 'onboardResumeActivation' || (hasSource && isResumedDeviceSetup(mode)) ? fromCard : {}
    }
    return {
      'Flow Type': device ? describeHowDeviceSetupStarted(device) : this.#entryType,
      'Onboarding Type': device?.replaced ? 'Replace Device' : 'New Device',
    }
  }
}

const fromCard: AnalyticsProperties = { Source: 'Device Card' }
