import { useEffect } from 'react'
import { BreadCrumbProvider } from '../../domain/devices/bread_crumb_provider'
import type { GalleryBloc } from '../../domain/gallery/gallery_bloc'
import { useInstance } from '../../kernel/page_context'
import { filterDeviceIds } from '../../models/gallery/filter_model'

/** Whoever sees a gallery's newest media needn't be told any more that they are there. */
export function useSeenPhotos(gallery: GalleryBloc): void {
  const crumbs = useInstance(BreadCrumbProvider)
  useEffect(() => {
    const lists = gallery.imageLists.subscribe(({ status, data }) => {
      if (status !== 'ready' || data.source !== 'cloud') return
      const ids = filterDeviceIds(gallery.filter.value)
      crumbs.applyChangedEvents(ids.length > 0 ? ids : undefined, ['newPhotos'])
    })
    return () => lists.unsubscribe()
  }, [gallery, crumbs])
}
