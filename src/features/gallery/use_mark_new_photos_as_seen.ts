import { useEffect } from 'react'
import { BreadCrumbProvider } from '../../domain/devices/status_events/bread_crumb_provider'
import type { GalleryBloc } from '../../domain/gallery/gallery_bloc'
import { useDependency } from '../../kernel/page_context'
import { getGalleryFilterDeviceIds } from '../../models/gallery/filter_model'

/**
 * Marks the cameras' "new photos" events as seen when an open gallery has loaded the new photos. Reloads the gallery
 * when more photos arrive.
 */
export function useMarkNewPhotosAsSeen(gallery: GalleryBloc): void {
  const statusEvents = useDependency(BreadCrumbProvider)
  useEffect(() => {
    const shownIds = () => {
      const ids = getGalleryFilterDeviceIds(gallery.filter.value)
      return ids.length > 0 ? ids : undefined
    }
    let isLoading = gallery.imageLists.value.status === 'loading'
    const listSubscription = gallery.imageLists.subscribe(({ status, data }) => {
      // Only mark the new photos as seen after the list was reloaded: a list from an earlier visit may not contain
      // them yet.
      if (isLoading && status === 'ready' && data.source === 'cloud')
        statusEvents.applyChangedEvents(shownIds(), ['newPhotos'])
      isLoading = status === 'loading'
    })
    const eventSubscription = statusEvents.eventsByDevice.subscribe(events => {
      const ids = shownIds() ?? [...events.keys()]
      if (!ids.some(id => events.get(id)?.includes('newPhotos'))) return
      gallery.expire()
      gallery.open()
    })
    return () => {
      listSubscription.unsubscribe()
      eventSubscription.unsubscribe()
    }
  }, [gallery, statusEvents])
}
