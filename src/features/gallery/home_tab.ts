import { Images } from 'lucide-react'
import { BreadCrumbProvider, type EventsByDevice } from '../../domain/devices/bread_crumb_provider'
import { GalleryBloc } from '../../domain/gallery/gallery_bloc'
import { useInstance } from '../../kernel/page_context'
import { Router } from '../../kernel/router'
import { useValue } from '../../kernel/state'
import { defineTexts } from '../../kernel/texts'
import type { HomeTab } from '../../widgets/frames/home_tab'
import { galleryRoute } from './gallery_routes'

const hasNew = (events: EventsByDevice) => [...events.values()].some(active => active.includes('newPhotos'))

const texts = defineTexts({ gallery: 'Gallery', newPhotos: 'new photos' })

export const homeTab: HomeTab = {
  place: 'gallery',
  path: galleryRoute.path,
  mark: 'gallery_tab',
  label: texts.gallery,
  icon: Images,
  event: 'Gallery',
  open: get => get(Router).navigate(galleryRoute),
  tapAgain: get => get(GalleryBloc).backToTop(),
  useDot: () => {
    const hasNewPhotos = useValue(useInstance(BreadCrumbProvider).eventsByDevice, hasNew)
    return hasNewPhotos ? texts.newPhotos : undefined
  },
}
