import { getReplaceableDevices } from '../../cloud/api_calls/device_replacement'
import { CloudProvider } from '../../cloud/cloud_provider'
import { Gatekeeper } from '../../diagnostics/feature_flags/gatekeeper'
import { LocalCamerasUseCase } from '../../domain/devices/stored_on_phone/local_cameras_use_case'
import { Feedback } from '../../kernel/feedback'
import { Router } from '../../kernel/router'
import { type DependencyGetter, provideWhileFlowIsOpen } from '../../kernel/scope'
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

const dependenciesOf = (get: DependencyGetter) => ({
  router: get(Router),
  cloud: get(CloudProvider),
  gatekeeper: get(Gatekeeper),
  devices: get(LocalCamerasUseCase),
  feedback: get(Feedback),
})

/** Decides which page comes next while the user adds a device. This depends on the device and on feature flags. */
export class DeviceOnboardingRouter {
  static readonly provided = provideWhileFlowIsOpen(
    onboardingFlow,
    get => new DeviceOnboardingRouter(dependenciesOf(get)),
  )

  constructor(private readonly services: ReturnType<typeof dependenciesOf>) {}

  /** Whether the device uses the new onboarding flow. Feeders and weather stations always use the old one. */
  usesNewFlow({ model }: Pick<ActivationModel, 'model'>): boolean {
    return this.services.gatekeeper.isOn('newOnboardingFlow') && deviceTypeOf(model) === 'camera'
  }

  /**
   * Replaces the current page with the next one. If the next page offers to replace an old device, first loads the
   * list of replaceable devices. Rejects if this list can't be loaded.
   */
  async openNextPage(activation: ActivationModel): Promise<void> {
    const listedDevice = this.services.devices.cameras.find(activation.physicalDeviceIdentifier)
    const choice = getSimCardChoicePageArgsIfNeeded(activation, listedDevice)
    if (choice) this.services.router.replace(simCardChoiceRoute, choice)
    else if (activation.activationMode === 'onboard' && this.usesNewFlow(activation) && this.#hasReplaceableCamera) {
      const replaceableDevices = await this.services.feedback.whileLoading(this.getReplaceableDevices(), texts.checking)
      this.services.router.replace(addOrReplaceDeviceRoute, { activation, replaceableDevices })
    } else this.services.router.replace(deviceActivationRoute, { activation })
  }

  async getReplaceableDevices(): Promise<readonly CameraModel[]> {
    const devices = await this.services.cloud.send(getReplaceableDevices())
    return devices.filter(device => isOwnCamera(device, device.deviceModel))
  }

  get #hasReplaceableCamera(): boolean {
    return (
      this.services.devices.cameras.records.value?.some(
        each => isOwnCamera(each, each.model) && isDeviceActivated(each),
      ) ?? false
    )
  }
}
