import type { AppCameraModel } from '../../models/camera/app_camera_model'

const modelsOf = (cameras: readonly AppCameraModel[]): string =>
  [...new Set(cameras.flatMap(({ modelName }) => modelName ?? []))].join(', ')

const hasActivePlan = ({ subscription }: AppCameraModel): boolean => subscription?.subscriptionStatus === 'active'
const hasLiveView = ({ subscription }: AppCameraModel): boolean => subscription?.liveViewSubscriptionEnabled === true

export function getUserDevicesAnalyticsProperties(cameras: readonly AppCameraModel[] = []) {
  const owned = cameras.filter(({ isForeign }) => !isForeign)
  const shared = cameras.filter(({ isForeign }) => isForeign)
  return {
    $number_of_owned_cameras: owned.length,
    $number_of_shared_cameras: shared.length,
    $models_of_owned_cameras: modelsOf(owned),
    $models_of_shared_cameras: modelsOf(shared),
    $models_of_owned_cameras_with_subscription: modelsOf(owned.filter(hasActivePlan)),
    $models_of_shared_cameras_with_subscription: modelsOf(shared.filter(hasActivePlan)),
    $models_of_owned_cameras_with_live_view: modelsOf(owned.filter(hasLiveView)),
  }
}
