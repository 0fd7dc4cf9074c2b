import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { Gatekeeper } from '../../diagnostics/gatekeeper'
import type { Properties } from '../../diagnostics/product_analytics'
import type { CardStep, PlanChoice, PlanStep, PurchaseReporter } from '../../domain/plans/purchase_reports'
import { inFlow } from '../../kernel/scope'
import type { ActivationModel, ResumeMode } from '../../models/camera/activation_model'
import type { Model } from '../../models/camera/camera_type'
import { deviceKindName, is360Camera } from '../../models/camera/device_kind'
import type { PlanCardModel } from '../../models/plans/plan_card'
import type { ActivationEvent } from './activation/activation_use_case'
import { isResumeMode, resumeNames } from './card/resume_names'
import {
  type DeviceProblem,
  type EventNames,
  nameOnCard,
  type OnboardingEvent,
  onboardingEvents,
  type ProblemStep,
  problemNames,
} from './onboarding_events'
import { onboardingFlow } from './onboarding_routes'
import { isCardSave, liveViewNames, paymentNames, purchaseNames } from './purchase_events'

/** How a device came here. */
export const flowTypeOf = (device: ActivationModel | undefined): string =>
  resumeNames[device?.activationMode as ResumeMode] ?? (device?.isManualEntry ? 'Manual IMEI' : 'Scan QR')

export const planNameOf = (card: PlanCardModel): string => `${card.duration} ${card.displayName}`

interface ProblemPage {
  /** Only cameras have the newer pages. */
  readonly isNewPage: boolean
  readonly isReactivation: boolean
}

/** Steps that the older way tells like those of any other purchase, or also like them. */
const plainSteps = /^(Cancel|Confirm|Promocode|Load Receipt Error.*|Success|Failed)$/

/** Reports how the user gets on with a device. An event's name depends on how the device came here. */
export class DeviceOnboardingAnalyticsUseCase implements PurchaseReporter {
  static readonly provided = inFlow(
    onboardingFlow,
    get => new DeviceOnboardingAnalyticsUseCase(get(AnalyticsUseCase), get(Gatekeeper)),
  )

  #device: ActivationModel | undefined
  #isTyped = false

  constructor(
    private readonly analytics: Pick<AnalyticsUseCase, 'track'>,
    private readonly gatekeeper: Pick<Gatekeeper, 'isOn'>,
  ) {}

  /** From now on events are about this device. */
  begin(device: ActivationModel): void {
    this.#device = device
    this.#isTyped = device.isManualEntry
  }

  /** Before there is a device: whether its number is being typed. */
  setTyped(isTyped: boolean): void {
    this.#isTyped = isTyped
  }

  track(event: OnboardingEvent | EventNames, more: Properties = {}): void {
    const names: EventNames = typeof event === 'string' ? onboardingEvents[event] : event
    this.#send(names, { ...this.#wayProperties(names), ...more })
  }

  /** How the carrier has taken the SIM card. */
  trackCarrierResult(isActivated: boolean): void {
    const older = {
      ...(this.#device && { 'IMEI Number entered by the user': this.#device.imei }),
      Action: isActivated ? 'Success' : 'Failed',
    }
    this.track(isActivated ? 'carrierActivated' : 'carrierFailed', this.#isNewWay ? {} : older)
  }

  /** The user leaves the activation, which goes on. `isReactivation`: they came to have the SIM card activated again. */
  trackHidden(event: ActivationEvent, isReactivation: boolean): void {
    if (isReactivation) {
      if (event === 'currentStateCheck') this.#trackReactivation('Reactivate_Hide')
    } else if (event === 'cameraActivation') {
      this.track('carrierActivatedHidden', { ...this.#shape, 'Onboarding Type': 'New Device' })
    } else if (event === 'currentStateCheck' || event === 'carrierActivation') this.track('carrierHidden')
    else if (event === 'cameraAwaiting') this.track('powerOnHidden')
    else if (event === 'complete') this.track('registeredHidden')
  }

  /** What the user does about the offer to copy another camera's settings. Only the older way counts it like this. */
  trackImportOffer(step: '' | '_Next' | '_Skip', model: Model): void {
    if (this.#isNewWay || !this.gatekeeper.isOn('mixpanel')) return
    this.analytics.track(`Import Settings${step}`, model === 'other' ? {} : { 'Device Model ID': String(model) })
  }

  /** What a page says that keeps a device from its work, and what the user does about it. */
  trackProblem(problem: DeviceProblem, step: ProblemStep, { isNewPage, isReactivation }: ProblemPage): void {
    if (step === '_Ok' && isReactivation && !isNewPage) {
      this.#trackReactivation('Reactivate_Success')
      return
    }
    const names = problemNames(problem, step, isNewPage)
    const isNewName = this.#isNewWay && names.now !== undefined
    const isAnswer = step !== '' && step !== '_Try Again'
    const isOwned = problem === 'cameraAddedToUser' || problem === 'cameraAddedToAnotherUser'
    if (isOwned && (isNewName || step === '_Ok')) {
      this.#send(names, { 'Flow Type': this.#entryType, ...(isAnswer && this.#shape) })
    } else if (!isNewName) this.track(names, isResumeMode(this.#device?.activationMode) ? {} : this.#shape)
    else {
      const isOfCarrier = names.now?.startsWith('Carrier Activation')
      const isDetailed = isAnswer && (isOfCarrier || (problem === 'deviceActivationTimedOut' && step === '_Cancel'))
      this.track(names, isDetailed ? { ...this.#shape, 'Onboarding Type': 'New Device' } : {})
    }
  }

  reportStep(step: PlanStep, choice: PlanChoice): boolean {
    const names = purchaseNames(step, choice)
    if (!names) return false
    // For a device added from its card the opened tab is reported, in the other resumed setups the chosen plan.
    const isAdded = this.#device?.activationMode === 'onboardResumeAddToQuarrowCam'
    if (/^(Monthly|Yearly)/.test(step) && isAdded !== step.endsWith(' Tab')) return true
    this.track(names, this.#stepProperties(step, choice))
    const withLiveView = this.#device?.activationMode === 'onboard' && liveViewNames(step, choice)
    if (withLiveView) this.track(withLiveView, this.#shape)
    return this.#isNewWay || !plainSteps.test(step)
  }

  reportCard(step: CardStep, isNew: boolean): boolean {
    const mode = this.#device?.activationMode
    for (const names of paymentNames(step, isNew, mode)) {
      this.track(names, isCardSave(names) ? { 'Add Card Status': step } : {})
    }
    return this.#isNewWay || isNew || isResumeMode(mode)
  }

  #send(names: EventNames, properties: Properties): void {
    const name = this.gatekeeper.isOn('mixpanel') ? this.#nameOf(names) : undefined
    if (!name) return
    const device = this.#device
    this.analytics.track(name, {
      ...(device && { 'IMEI Number': device.imei, 'Device Type': deviceKindName(device.model) }),
      ...properties,
    })
  }

  #trackReactivation(name: string): void {
    if (this.gatekeeper.isOn('mixpanel')) this.analytics.track(name, fromCard)
  }

  #stepProperties(step: PlanStep, { card, isCodeAccepted }: PlanChoice): Properties {
    if (step.startsWith('Promocode_') && !this.#isNewWay) {
      const isResumed = (this.#device?.activationMode ?? '') in resumeNames
      const action = `Promocode ${isCodeAccepted ? 'success' : 'failed'}`
      return { ...(step === 'Promocode_Apply' && !isResumed && { Action: action }), ...fromCard }
    }
    if (step === 'Completed') {
      return { ...(card && { 'Plan Selected': planNameOf(card) }), 'Device Model': this.#device?.category ?? '' }
    }
    if (!card) return {}
    if (step === 'Monthly' || step === 'Yearly') return { 'Plan Name': planNameOf(card) }
    const isChosen = /^(Next|Success|Keep This Plan|Continue to Switch)$/.test(step)
    return isChosen ? { 'Plan Selected': planNameOf(card) } : {}
  }

  #nameOf({ now, scanned, typed, resumed }: EventNames): string | undefined {
    if (this.#isNewWay && now) return now
    const words = resumeNames[this.#device?.activationMode as ResumeMode]
    if (!words) return this.#isTyped ? typed : scanned
    return nameOnCard(words, resumed)
  }

  /** Some events tell no more of a device. */
  get #shape(): Properties {
    return { 'Device Type': is360Camera(this.#device?.model ?? 'other') ? '360 degree' : 'Non 360 degree' }
  }

  get #entryType(): string {
    return this.#isTyped ? 'Manual IMEI' : 'Scan QR'
  }

  get #isNewWay(): boolean {
    return this.gatekeeper.isOn('newOnboardingFlow')
  }

  #wayProperties({ now, hasSource }: EventNames): Properties {
    const device = this.#device
    if (!this.#isNewWay || !now) {
      const mode = device?.activationMode
      return mode === 'onboardResumeActivation' || (hasSource && isResumeMode(mode)) ? fromCard : {}
    }
    return {
      'Flow Type': device ? flowTypeOf(device) : this.#entryType,
      'Onboarding Type': device?.replaced ? 'Replace Device' : 'New Device',
    }
  }
}

const fromCard: Properties = { Source: 'Device Card' }
