import { Feedback } from '../../kernel/feedback'
import type { Get } from '../../kernel/scope'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import { CamerasBloc } from './cameras_bloc'
import { devicesTexts as texts } from './devices_texts'
import { LocalCamerasUseCase } from './local_cameras_use_case'

/**
 * The device that a link names, by its number in the cloud or by the name that the cloud's services have for it. The user
 * hears of it when they have no such device.
 */
export async function findLinkedCamera(get: Get, wanted: string): Promise<AppCameraModel | undefined> {
  const feedback = get(Feedback)
  const camera = await feedback.whileLoading(find(get, wanted))
  if (!camera) feedback.showMessage(texts.linkedCameraMissing, { type: 'error' })
  return camera
}

/** Fails when nobody can tell. */
async function find(get: Get, wanted: string): Promise<AppCameraModel | undefined> {
  const { cameras, restored } = get(LocalCamerasUseCase)
  const known = () => cameras.records.value?.find(({ id, cloudId }) => id === wanted || String(cloudId) === wanted)
  await restored
  if (known()) return known()
  const bloc = get(CamerasBloc)
  await bloc.refresh()
  const list = bloc.container.value
  if (!known() && list.status === 'failed') throw list.error
  return known()
}
