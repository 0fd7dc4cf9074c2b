/*
 * Hands back an async handler that checks the selection, lets the user choose names on the tags
 * route and adds them to the loaded items. Both checks come before the navigation, so nobody
 * chooses tags that can't be applied. A failed save leaves the selection in place, so the user can
 * start again.
 */
import { AppLogger } from '../../diagnostics/app_logger'
import type { GalleryBloc } from '../../domain/gallery/gallery_bloc'
import { isAllowed } from '../../domain/gallery/gallery_selection'
import { TagsUseCase } from '../../domain/gallery/tags_use_case'
import { Feedback } from '../../kernel/feedback'
import { useInstance, useRouter } from '../../kernel/page_context'
import { tagsRoute } from '../tags/tags_routes'
import { galleryTexts as texts } from './gallery_texts'

/** Gives the chosen photos tags, on top of those that each has. */
export function useAddTags(gallery: GalleryBloc) {
  const tags = useInstance(TagsUseCase)
  const feedback = useInstance(Feedback)
  const router = useRouter()
  return async () => {
    const { selection } = gallery
    const { items } = selection
    // `count` may exceed the loaded items, and `addTags` gets only loaded ones: 300 selected with
    // 200 loaded stops here.
    if (selection.count > items.length) return feedback.showMessage(texts.taggingNeedsFewer)
    if (items.some(item => !isAllowed(item, 'tagManagement'))) return feedback.showMessage(texts.taggingNotAllowed)
    const names = await router.push(tagsRoute, undefined)
    if (!names) return
    try {
      await feedback.whileLoading(tags.addTags(items, names))
      selection.end()
      feedback.showMessage(texts.tagsAdded(items.length), { type: 'successful' })
      await gallery.refresh()
    } catch (error) {
      AppLogger.e('The tags of the chosen photos were not saved', error)
      feedback.showMessage(texts.addTagsError, { type: 'error' })
    }
  }
}
