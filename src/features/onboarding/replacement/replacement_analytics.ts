import { AnalyticsUseCase } from '../../../diagnostics/analytics_use_case'
import { BasicAnalyticsUseCase } from '../../../diagnostics/basic_analytics_use_case'
import { CurrentUser } from '../../../diagnostics/current_user'
import { Gatekeeper } from '../../../diagnostics/gatekeeper'
import { LocalCamerasUseCase } from '../../../domain/devices/local_cameras_use_case'
import { inFlow } from '../../../kernel/scope'
import type { ActivationModel } from '../../../models/camera/activation_model'
import { flowTypeOf } from '../onboarding_analytics'
import { onboardingFlow } from '../onboarding_routes'

type Choosing = '' | '_Back' | '_Error' | '_Error_Try Again' | '_Select Device' | `_Different Model Selected${Answer}`
type Answer = '' | '_Continue' | '_Cancel'
type Moving =
  | ''
  | '_Error'
  | '_Error_Try Again'
  | '_Confirm'
  | '_Success'
  | '_Completed'
  | '_Transfer Error'
  | '_Keep Suspended'
  | '_Activate'
  | '_Reactivate'
  | '_Live View'
  | ' without Live View'
  | `_Reactivate ${'with' | 'without'} Live view`
type Copying =
  | `Device Settings_Error${'' | '_Try Again'}`
  | `Update Location and Direction${'' | '_Error' | '_Error_Try Again' | '_Error_Edit Manually'}`
  | `View Imported Settings${'' | '_Cancel'}`
  | 'Success_Go to Home'

export type ReplacementEvent =
  `Replace Device${Choosing}` | `Import Plan${Moving}` | 'Purchase Plan' | `Import All_${Copying}`

/** "activeNotPaid" is reported as "Active Not Paid". */
const asWords = (name: string): string =>
  name.replace(/^./, first => first.toUpperCase()).replace(/([a-z])([A-Z])/g, '$1 $2')

/** Reports how one device takes another's place. */
export class DeviceReplacementAnalyticsUseCase {
  static readonly provided = inFlow(
    onboardingFlow,
    get =>
      new DeviceReplacementAnalyticsUseCase(
        new BasicAnalyticsUseCase(get(AnalyticsUseCase), () => get(CurrentUser).forAnalytics()),
        get(Gatekeeper),
        get(LocalCamerasUseCase),
      ),
  )

  #device: ActivationModel | undefined

  constructor(
    private readonly analytics: BasicAnalyticsUseCase,
    private readonly gatekeeper: Pick<Gatekeeper, 'isOn'>,
    private readonly local: Pick<LocalCamerasUseCase, 'cameras'>,
  ) {}

  /** With the old device, once it is chosen. */
  begin(device: ActivationModel): void {
    this.#device = device
    this.analytics.setDevice(device)
  }

  track(event: ReplacementEvent): void {
    if (!this.gatekeeper.isOn('mixpanel')) return
    const device = this.#device
    const old = this.local.cameras.find(device?.replaced?.physicalDeviceIdentifier ?? '')
    const status = old?.subscription?.subscriptionStatus
    const properties = {
      ...(device && { 'IMEI Number (new device)': device.imei }),
      ...(old && { 'IMEI Number (old device)': old.imei }),
      ...(status && { 'Old Device Subscription Status': asWords(status) }),
      'Flow Type': flowTypeOf(device),
    }
    void this.analytics.trackEvent(event, properties, { isReplacementFlow: true })
  }
}
