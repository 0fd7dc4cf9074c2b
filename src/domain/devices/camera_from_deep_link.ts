import { Feedback } from '../../kernel/feedback'
import type { DependencyGetter } from '../../kernel/scope'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import { CamerasBloc } from './cameras_bloc'
import { devicesTexts as texts } from './devices_texts'
import { LocalCamerasUseCase } from './stored_on_phone/local_cameras_use_case'

/**
 * Finds the device that a link names, by its cloud ID or its physical ID. Shows a message if the user has no such
 * device.
 */
export async function findCameraFromDeepLink(
  get: DependencyGetter,
  linkedId: string,
): Promise<AppCameraModel | undefined> {
  const feedback = get(Feedback)
  const camera = await feedback.whileLoading(find(get, linkedId))
  if (!camera) feedback.showMessage(texts.linkedCameraMissing, { type: 'error' })
  return camera
}

/** Finds the device by either of its IDs. Rejects if it isn't cached and the devices can't be loaded. */
async function find(get: DependencyGetter, linkedId: string): Promise<AppCameraModel | undefined> {
  const { cameras, restored } = get(LocalCamerasUseCase)
  const findLocal = () =>
    cameras.records.value?.find(({ id, cloudId }) => id === linkedId || String(cloudId) === linkedId)
  await restored
  if (findLocal()) return findLocal()
  // A list that has already loaded may be older than the device.
  const list = await get(CamerasBloc).request.refresh()
  if (!findLocal() && list.status === 'failed') throw list.error
  return findLocal()
}
