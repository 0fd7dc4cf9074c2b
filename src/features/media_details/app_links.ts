import { CloudGalleryUseCase } from '../../domain/gallery/cloud_gallery_use_case'
import { appLink, messageScheme } from '../../domain/home/app_link'
import { Feedback } from '../../kernel/feedback'
import { Router } from '../../kernel/router'
import { linkedMediaRoute } from './media_details_routes'
import { mediaDetailsTexts as texts } from './media_details_texts'

export const appLinks = [
  appLink({
    find({ protocol, hostname, pathname, searchParams }) {
      const guid = searchParams.get('imageGuid')
      const deviceId = Number(pathname.split('/').at(-1))
      const isMedia = protocol === messageScheme && hostname === 'media'
      return isMedia && guid && deviceId > 0 ? { guid, deviceId } : undefined
    },
    async open(get, { guid, deviceId }) {
      const feedback = get(Feedback)
      const loading = get(CloudGalleryUseCase).loadItem(guid, deviceId)
      const [item] = await feedback.whileLoading(Promise.all([loading, linkedMediaRoute.load()]))
      if (item) void get(Router).push(linkedMediaRoute, { item, position: 0 })
      else feedback.showMessage(texts.galleryLoadPhotoError, { type: 'error' })
    },
  }),
]
