import { getReplaceableDevices } from '../../cloud/api_calls/device_replacement'
import { CloudProvider } from '../../cloud/cloud_provider'
import { Gatekeeper } from '../../diagnostics/feature_flags/gatekeeper'
import { LocalCamerasUseCase } from '../../domain/devices/stored_on_phone/local_cameras_use_case'
import { Feedback } from '../../kernel/feedback'
import { Router } from '../../kernel/router'
import { provideWhileFlowIsOpen } from '../../kernel/scope'
import { isDeviceActivated } from '../../models/camera/activation_state'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import type { CameraModel } from '../../models/camera/camera_model'
import type { ActivationModel } from '../../models/camera/device_activation_model'
import { deviceTypeOf } from '../../models/camera/device_kind'
import type { Model } from '../../models/camera/product_model_and_device_type'
import {
  addOrReplaceDeviceRoute,
  deviceActivationRoute,
  getSimCardChoicePageArgsIfNeeded,
  onboardingFlow,
  simCardChoiceRoute,
} from './onboarding_routes'
import { onboardingTexts as texts } from './onboarding_texts'

const isOwnCamera = ({ isForeign }: Pick<AppCameraModel, 'isForeign'>, model: Model) =>
  !isForeign && deviceTypeOf(model) === 'camera'

/** Decides which page comes next while the user adds a device. This depends on the device and on feature flags. */
export class DeviceOnboardingRouter {
  static readonly provided = provideWhileFlowIsOpen(
    onboardingFlow,
    get =>
      new DeviceOnboardingRouter(
        get(Router),
        get(CloudProvider),
        get(Gatekeeper),
        get(LocalCamerasUseCase),
        get(Feedback),
      ),
  )

  constructor(
    private readonly router: Pick<Router, 'replace'>,
    private readonly cloud: Pick<CloudProvider, 'send'>,
    private readonly gatekeeper: Pick<Gatekeeper, 'isOn'>,
    private readonly devices: Pick<LocalCamerasUseCase, 'cameras'>,
    private readonly feedback: Pick<Feedback, 'whileLoading'>,
  ) {}

  /** Whether the device uses the new onboarding flow. Feeders and weather stations always use the old one. */
  usesNewFlow({ model }: Pick<ActivationModel, 'model'>): boolean {
    return this.gatekeeper.isOn('newOnboardingFlow') && deviceTypeOf(model) === 'camera'
  }

  /**
   * Replaces the current page with the next one. If the next page offers to replace an old device, first loads the
   * list of replaceable devices. Rejects if this list can't be loaded.
   */
  async openNextPage(activation: ActivationModel): Promise<void> {
    const listedDevice = this.devices.cameras.find(activation.physicalDeviceIdentifier)
    const choice = getSimCardChoicePageArgsIfNeeded(activation, listedDevice)
    if (choice) this.router.replace(simCardChoiceRoute, choice)
    else if (activation.activationMode === 'onboard' && this.usesNewFlow(activation) && this.#hasReplaceableCamera) {
      const replaceableDevices = await this.feedback.whileLoading(this.getReplaceableDevices(), texts.checking)
      this.router.replace(addOrReplaceDeviceRoute, { activation, replaceableDevices })
    } else this.router.replace(deviceActivationRoute, { activation })
  }

  async getReplaceableDevices(): Promise<readonly CameraModel[]> {
    const devices = await this.cloud.send(getReplaceableDevices())
    return devices.filter(device => isOwnCamera(device, device.deviceModel))
  }

  get #hasReplaceableCamera(): boolean {
    return (
      this.devices.cameras.records.value?.some(each => isOwnCamera(each, each.model) && isDeviceActivated(each)) ??
      false
    )
  }
}
