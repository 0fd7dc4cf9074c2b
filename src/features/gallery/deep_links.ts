import { findLinkedCamera } from '../../domain/devices/linked_camera'
import { deepLink, hasOpenPageOrDialog, isOpenAppLink } from '../../domain/home/deep_link'
import { NotificationPageOpener } from '../../domain/home/notification_page_opener'
import { type PushLink, readPushLinkTo, trackPushOpening } from '../../domain/home/parse_push_link'
import { Router } from '../../kernel/router'
import { type FilterModel, initialFilter } from '../../models/gallery/filter_model'
import { parseCameraLocal } from '../../utils/camera_time'
import { galleryRoute, innerGalleryRoute } from './gallery_routes'

export const deepLinks = [
  deepLink({
    find: url => (isOpenAppLink(url) && url.searchParams.get('id')) || undefined,
    async open(get, id) {
      const camera = await findLinkedCamera(get, id)
      if (!camera) return
      // If the user is in the middle of something, open the gallery on top of it, so that nothing is lost.
      if (hasOpenPageOrDialog(get)) get(NotificationPageOpener).show(innerGalleryRoute, { camera })
      else get(Router).navigate(galleryRoute, { camera })
    },
  }),
  deepLink({
    find: readPushLinkTo('photos'),
    async open(get, link) {
      trackPushOpening(get, link)
      const camera = await findLinkedCamera(get, link.deviceId)
      if (camera)
        get(NotificationPageOpener).show(innerGalleryRoute, { camera, filter: filterOf(link), isPushed: true })
    },
  }),
]

/**
 * Returns a filter for the photos that the notification is about. If the link contains no times, the filter matches all
 * photos.
 */
function filterOf({ from, until }: PushLink): FilterModel {
  if (!from || !until) return initialFilter
  try {
    const [startDate, endDate] = [from, until].map(text => Temporal.PlainDateTime.from(parseCameraLocal(text)))
    return { ...initialFilter, startDate, endDate }
  } catch {
    return initialFilter
  }
}
