import { CamerasBloc } from '../../domain/devices/cameras_bloc'
import { LocalCamerasUseCase } from '../../domain/devices/local_cameras_use_case'
import { appLink, isBusy, isOpenAppLink } from '../../domain/home/app_link'
import { Feedback } from '../../kernel/feedback'
import { Router } from '../../kernel/router'
import type { Get } from '../../kernel/scope'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import { galleryRoute, innerGalleryRoute } from './gallery_routes'
import { galleryTexts as texts } from './gallery_texts'

export const appLinks = [
  appLink({
    find: url => (isOpenAppLink(url) && url.searchParams.get('id')) || undefined,
    async open(get, id) {
      const [router, feedback] = [get(Router), get(Feedback)]
      const camera = await feedback.whileLoading(findCamera(get, id))
      if (!camera) feedback.showMessage(texts.linkedCameraMissing, { type: 'error' })
      // Over what the user is doing, which must not be lost.
      else if (isBusy(get)) void router.push(innerGalleryRoute, { camera })
      else router.navigate(galleryRoute, { camera })
    },
  }),
]

/** Links know a device by its number in the cloud, or by the name that the cloud's services have for it. */
async function findCamera(get: Get, wanted: string): Promise<AppCameraModel | undefined> {
  const { cameras, restored } = get(LocalCamerasUseCase)
  const find = () => cameras.records.value?.find(({ id, cloudId }) => id === wanted || String(cloudId) === wanted)
  await restored
  if (find()) return find()
  await get(CamerasBloc).refresh()
  return find()
}
