/*
 * Handles push links to a photo: it tracks the opening, looks up the photo by its GUID and device
 * ID, and shows it on the linked media page.
 */
import { findLinkedPhoto } from '../../domain/gallery/linked_photo'
import { deepLink } from '../../domain/home/deep_link'
import { NotificationPageOpener } from '../../domain/home/notification_page_opener'
import { readPushLinkTo, trackPushOpening } from '../../domain/home/parse_push_link'
import { linkedMediaRoute } from './media_details_routes'

export const deepLinks = [
  deepLink({
    find: readPushLinkTo('photo'),
    async open(get, link) {
      trackPushOpening(get, link)
      const photo = { guid: link.guid, deviceId: Number(link.deviceId) }
      const item = await findLinkedPhoto(get, photo, linkedMediaRoute)
      // Without an item, no page is opened.
      if (item) get(NotificationPageOpener).show(linkedMediaRoute, { item, position: 0 })
    },
  }),
]
