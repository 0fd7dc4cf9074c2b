/*
 * Checks the selection, asks for tag names on another page, saves them and then ends the
 * selection. The checks run before the page opens, so the user doesn't enter tags in vain. `save`
 * reports its own failures and resolves to a boolean, which decides whether the success message,
 * the outdating of the gallery and the end of the selection follow.
 */
import { AppLogger } from '../../diagnostics/app_logger'
import { CloudGalleryUseCase } from '../../domain/gallery/cloud_gallery_use_case'
import type { GalleryBloc } from '../../domain/gallery/gallery_bloc'
import { galleryErrorTexts } from '../../domain/gallery/gallery_error_texts'
import { TagsUseCase } from '../../domain/gallery/tags_use_case'
import { commonTexts } from '../../kernel/common_texts'
import { AppFailure } from '../../kernel/failure'
import { Feedback } from '../../kernel/feedback'
import { useDependency, useRouter } from '../../kernel/page_context'
import { ConfirmationDialog } from '../../widgets/frames/confirmation_dialog'
import { tagSelectionRoute } from '../tags/tags_routes'
import { galleryTexts as texts } from './gallery_texts'

/** The maximum number of items in a request. */
const maxTagged = 100

/** Returns a function that adds tags to the selected photos. Their existing tags are kept. */
export function useAddTagsToSelectedPhotos(gallery: GalleryBloc) {
  const tags = useDependency(TagsUseCase)
  const cloud = useDependency(CloudGalleryUseCase)
  const feedback = useDependency(Feedback)
  const router = useRouter()

  /** Adds the tags. After a failure, the user can retry without typing them again. */
  const save = async (names: readonly string[]): Promise<boolean> => {
    // Read on each call, so a retry takes what is selected by then.
    const { items } = gallery.selection
    try {
      // Composed before the request, so the number is that of the start even if the selection
      // shrinks meanwhile.
      const lateMessages = { done: texts.tagsAdded(gallery.selection.countMedia()), failed: `${texts.addTagsError}.` }
      const work = cloud.changeExisting(items, existing => tags.addTags(existing, names))
      await feedback.whileLoading(work, undefined, lateMessages)
      return true
    } catch (error) {
      // A cancellation isn't reported as an error, and the selection stays.
      if (AppFailure.from(error).kind === 'cancelled') return false
      AppLogger.e('Failed to save the tags of the selected photos', error)
      // With no items left, a retry would have nothing to tag.
      if (gallery.selection.items.length === 0) {
        feedback.showMessage(galleryErrorTexts.itemsMissing, { type: 'error' })
        return false
      }
      const question = { title: texts.addTagsError, message: texts.addTagsErrorHint }
      const buttons = { action: commonTexts.actionTryAgain, decline: commonTexts.actionClose }
      // A retry calls `save` again with the same names. Any answer but `true` gives up.
      return (await feedback.dialog(ConfirmationDialog, { ...question, ...buttons })) === true && save(names)
    }
  }

  return async () => {
    const { selection } = gallery
    if (selection.count > maxTagged) return feedback.showMessage(texts.taggingLimit(maxTagged))
    if (selection.count > selection.items.length) return feedback.showMessage(texts.taggingNeedsFewer)
    // This changes the selection: the user sees what was left out and has to start again with the
    // rest.
    const leftOut = selection.deselectProtected('tagManagement')
    if (leftOut.length > 0) return feedback.showMessage(texts.taggingNotAllowed(leftOut))
    if (cloud.isDemoMode) return feedback.showMessage(commonTexts.notSupportedInDemoModeError)
    const names = await router.push(tagSelectionRoute, undefined)
    if (!names || !(await save(names))) return
    // Must precede `selection.end()`, because the text needs the count.
    feedback.showMessage(texts.tagsAdded(selection.countMedia()), { type: 'successful' })
    gallery.outdate()
    selection.end()
  }
}
