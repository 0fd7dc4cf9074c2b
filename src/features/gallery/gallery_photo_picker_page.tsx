import { use, useCallback } from 'react'
import { FilterBloc } from '../../domain/gallery/filter_bloc'
import { GalleryBloc } from '../../domain/gallery/gallery_bloc'
import { Feedback } from '../../kernel/feedback'
import { PageStackEntryContext, useDependency, useRouter } from '../../kernel/page_context'
import type { PageProps } from '../../kernel/route'
import type { DependencyScope } from '../../kernel/scope'
import { unrestrictedGalleryFilter } from '../../models/gallery/filter_model'
import type { GalleryItemModel } from '../../models/gallery/gallery_item_model'
import { avatarSourceUrl } from '../../models/gallery/media_url'
import { useBackNavigationAnalytics } from '../../widgets/frames/use_back_navigation_analytics'
import type { GalleryPickerArgs } from './gallery_routes'
import { galleryTexts } from './gallery_texts'
import { GalleryView } from './gallery_view'

export function registerPageDependencies(scope: DependencyScope): void {
  scope.bind(
    FilterBloc,
    FilterBloc.of(() => unrestrictedGalleryFilter),
  )
  scope.bind(GalleryBloc, get => GalleryBloc.of(unrestrictedGalleryFilter)(get).applyFilterOf(get(FilterBloc)))
}

/** Lets the user choose one photo for the page that opened it. */
export default function GalleryPhotoPickerPage({ argument: { onPick } }: PageProps<GalleryPickerArgs, 'picked'>) {
  const feedback = useDependency(Feedback)
  const router = useRouter()
  const page = use(PageStackEntryContext)
  useBackNavigationAnalytics('Gallery_Back')
  const pick = useCallback(
    (item: GalleryItemModel) => {
      // `onPick` may open another page on top of this one, for example to crop the photo. Closing this page then also
      // closes the other page.
      if (avatarSourceUrl(item)) onPick(item, () => page && router.close(page, 'picked'))
      else feedback.showMessage(galleryTexts.notPickable, { type: 'error' })
    },
    [onPick, router, page, feedback],
  )
  return <GalleryView title={galleryTexts.pickPhoto} hasBack onPick={pick} />
}
