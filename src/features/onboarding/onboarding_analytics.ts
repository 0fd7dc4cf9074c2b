import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { Gatekeeper } from '../../diagnostics/gatekeeper'
import type { Properties } from '../../diagnostics/product_analytics'
import { inFlow } from '../../kernel/scope'
import type { ActivationModel, ResumeMode } from '../../models/camera/activation_model'
import { deviceKindName } from '../../models/camera/device_kind'
import { type EventNames, type OnboardingEvent, onboardingEvents } from './onboarding_events'
import { onboardingFlow } from './onboarding_routes'

const resumeModes: Readonly<Record<ResumeMode, string>> = {
  onboardResumeAddToQuarrowCam: 'Add to Quarrow Cam',
  onboardResumeContinueActivation: 'Continue Activation',
  onboardResumeActivation: 'Resume Activation',
}

/** How a device came here. */
export const flowTypeOf = (device: ActivationModel | undefined): string =>
  resumeModes[device?.activationMode as ResumeMode] ?? (device?.isManualEntry ? 'Manual IMEI' : 'Scan QR')

/** Reports how the user gets on with a device. An event's name depends on how the device came here. */
export class DeviceOnboardingAnalyticsUseCase {
  static readonly provided = inFlow(
    onboardingFlow,
    get => new DeviceOnboardingAnalyticsUseCase(get(AnalyticsUseCase), get(Gatekeeper)),
  )

  #device: ActivationModel | undefined

  constructor(
    private readonly analytics: Pick<AnalyticsUseCase, 'track'>,
    private readonly gatekeeper: Pick<Gatekeeper, 'isOn'>,
  ) {}

  /** From now on events are about this device. */
  begin(device: ActivationModel): void {
    this.#device = device
  }

  track(event: OnboardingEvent, more: Properties = {}): void {
    if (!this.gatekeeper.isOn('mixpanel')) return
    const name = this.#nameOf(onboardingEvents[event] as EventNames)
    if (!name) return
    const device = this.#device
    this.analytics.track(name, {
      ...(device && { 'IMEI Number': device.imei, 'Device Type': deviceKindName(device.model) }),
      ...this.#wayProperties,
      ...more,
    })
  }

  get #resumes(): string | undefined {
    return resumeModes[this.#device?.activationMode as ResumeMode]
  }

  #nameOf({ now, before, resumed = before }: EventNames): string | undefined {
    if (this.gatekeeper.isOn('newOnboardingFlow')) return now
    if (this.#resumes) return resumed && `${this.#resumes}_${resumed}`
    return before && `${this.#device?.isManualEntry ? 'Manual' : 'Scan QR'} Device Onboarding - ${before}`
  }

  get #wayProperties(): Properties {
    if (!this.gatekeeper.isOn('newOnboardingFlow')) {
      return this.#device?.activationMode === 'onboardResumeActivation' ? { Source: 'Device Card' } : {}
    }
    return {
      'Flow Type': flowTypeOf(this.#device),
      'Onboarding Type': this.#device?.replaced ? 'Replace Device' : 'New Device',
    }
  }
}
