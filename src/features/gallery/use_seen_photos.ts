import { useEffect } from 'react'
import { BreadCrumbProvider } from '../../domain/devices/bread_crumb_provider'
import type { GalleryBloc } from '../../domain/gallery/gallery_bloc'
import { useInstance } from '../../kernel/page_context'
import { filterDeviceIds } from '../../models/gallery/filter_model'

/** Whoever looks at a gallery sees new photos come in, and needn't be told any more that they are there. */
export function useSeenPhotos(gallery: GalleryBloc): void {
  const crumbs = useInstance(BreadCrumbProvider)
  useEffect(() => {
    const shownIds = () => {
      const ids = filterDeviceIds(gallery.filter.value)
      return ids.length > 0 ? ids : undefined
    }
    let isLoading = gallery.imageLists.value.status === 'loading'
    const lists = gallery.imageLists.subscribe(({ status, data }) => {
      // What was loaded on an earlier visit may lack them.
      if (isLoading && status === 'ready' && data.source === 'cloud')
        crumbs.applyChangedEvents(shownIds(), ['newPhotos'])
      isLoading = status === 'loading'
    })
    const news = crumbs.eventsByDevice.subscribe(events => {
      const ids = shownIds() ?? [...events.keys()]
      if (!ids.some(id => events.get(id)?.includes('newPhotos'))) return
      gallery.expire()
      gallery.open()
    })
    return () => {
      lists.unsubscribe()
      news.unsubscribe()
    }
  }, [gallery, crumbs])
}
