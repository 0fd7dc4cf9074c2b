import { findCameraFromDeepLink } from '../../domain/devices/camera_from_deep_link'
import { defineDeepLinkHandler, hasOpenPageOrDialog, isLinkThatOpensApp } from '../../domain/home/deep_link_handler'
import { LinkedPageOpener } from '../../domain/home/linked_page_opener'
import {
  createPushNotificationLinkParser,
  type PushNotificationLink,
  trackPushNotificationOpened,
} from '../../domain/home/parse_push_link'
import { Router } from '../../kernel/router'
import { type FilterModel, unrestrictedGalleryFilter } from '../../models/gallery/filter_model'
import { parseCameraLocal } from '../../utils/camera_time'
import { cameraGalleryRoute, galleryRoute } from './gallery_routes'

export const deepLinkHandlers = [
  defineDeepLinkHandler({
    find: url => (isLinkThatOpensApp(url) && url.searchParams.get('id')) || undefined,
    async open(get, id) {
      const camera = await findCameraFromDeepLink(get, id)
      if (!camera) return
      // If the user is in the middle of something, open the gallery on top of it, so that nothing is lost.
      if (hasOpenPageOrDialog(get)) get(LinkedPageOpener).show(cameraGalleryRoute, { camera })
      else get(Router).navigate(galleryRoute, { camera })
    },
  }),
  defineDeepLinkHandler({
    find: createPushNotificationLinkParser('photos'),
    async open(get, link) {
      trackPushNotificationOpened(get, link)
      const camera = await findCameraFromDeepLink(get, link.deviceId)
      if (camera) get(LinkedPageOpener).show(cameraGalleryRoute, { camera, filter: filterOf(link), isPushed: true })
    },
  }),
]

/**
 * Returns a filter for the photos that the notification is about. If the link contains no times, the filter matches all
 * photos.
 */
function filterOf({ from, until }: PushNotificationLink): FilterModel {
  if (!from || !until) return unrestrictedGalleryFilter
  try {
    const [startDate, endDate] = [from, until].map(text => Temporal.PlainDateTime.from(parseCameraLocal(text)))
    return { ...unrestrictedGalleryFilter, startDate, endDate }
  } catch {
    return unrestrictedGalleryFilter
  }
}
