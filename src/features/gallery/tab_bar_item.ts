import { Images } from 'lucide-react'
import { BreadCrumbProvider } from '../../domain/devices/status_events/bread_crumb_provider'
import { GalleryBloc } from '../../domain/gallery/gallery_bloc'
import { useDependency } from '../../kernel/page_context'
import { Router } from '../../kernel/router'
import { useObservableValue } from '../../kernel/state'
import { defineTexts } from '../../kernel/texts'
import type { TabBarItem } from '../../widgets/frames/tab_bar_item'
import { galleryRoute } from './gallery_routes'
import { hasNewPhotos, NewPhotosHint } from './new_photos_hint'

const texts = defineTexts({ gallery: 'Gallery', newPhotos: 'new photos' })

export const tabBarItem: TabBarItem = {
  place: 'gallery',
  path: galleryRoute.path,
  testId: 'gallery_tab',
  label: texts.gallery,
  icon: Images,
  event: 'Gallery',
  open: get => get(Router).navigate(galleryRoute),
  onTapWhileOpen: get => get(GalleryBloc).backToTop(),
  useDot: () => {
    const hasDot = useObservableValue(useDependency(BreadCrumbProvider).eventsByDevice, hasNewPhotos)
    return hasDot ? texts.newPhotos : undefined
  },
  Hint: NewPhotosHint,
}
