import { CloudGalleryUseCase } from '../../domain/gallery/cloud_gallery_use_case'
import { appLink } from '../../domain/home/app_link'
import { readPushLinkTo, trackPushOpening } from '../../domain/home/push_link'
import { PushedPages } from '../../domain/home/pushed_pages'
import { Feedback } from '../../kernel/feedback'
import { linkedMediaRoute } from './media_details_routes'
import { mediaDetailsTexts as texts } from './media_details_texts'

export const appLinks = [
  appLink({
    find: readPushLinkTo('photo'),
    async open(get, link) {
      trackPushOpening(get, link)
      const feedback = get(Feedback)
      const loading = get(CloudGalleryUseCase).loadItem(link.guid, Number(link.deviceId))
      const [item] = await feedback.whileLoading(Promise.all([loading, linkedMediaRoute.load()]))
      if (item) get(PushedPages).show(linkedMediaRoute, { item, position: 0 })
      else feedback.showMessage(texts.galleryLoadPhotoError, { type: 'error' })
    },
  }),
]
