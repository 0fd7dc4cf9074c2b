/*
 * Opens the photo that a push notification links to. The opening is tracked first, then the photo
 * is loaded, and the page is shown only if that yields an item.
 */
import { loadPhotoFromDeepLink } from '../../domain/gallery/linked_photo'
import { defineDeepLinkHandler } from '../../domain/home/deep_link_handler'
import { LinkedPageOpener } from '../../domain/home/linked_page_opener'
import { createPushNotificationLinkParser, trackPushNotificationOpened } from '../../domain/home/parse_push_link'
import { mediaFromLinkRoute } from './media_details_routes'

export const deepLinkHandlers = [
  defineDeepLinkHandler({
    find: createPushNotificationLinkParser('photo'),
    async open(get, link) {
      // Comes before the loading, so an opening is tracked even if no photo is found.
      trackPushNotificationOpened(get, link)
      const photo = { guid: link.guid, deviceId: Number(link.deviceId) }
      const item = await loadPhotoFromDeepLink(get, photo, mediaFromLinkRoute)
      if (item) get(LinkedPageOpener).show(mediaFromLinkRoute, { item, position: 0 })
    },
  }),
]
