/*
 * Shows the distinct tag names of a gallery item and lets permitted users add or remove them. Both
 * changes take the same path: demo mode ends with a message, the use case sends the request, and
 * `save` patches the item's `imageTags` through `MediaActionsBloc` once that request succeeds. The
 * component keeps no tag state of its own, so the names are derived from `item` on each render.
 */
import { Plus } from 'lucide-react'
import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { TagsUseCase } from '../../domain/gallery/tags_use_case'
import { SpecialModeUseCase } from '../../domain/session/demo_mode/special_mode_use_case'
import { commonTexts } from '../../kernel/common_texts'
import { Feedback } from '../../kernel/feedback'
import { useDependency, useRouter } from '../../kernel/page_context'
import { useObservableValue } from '../../kernel/state'
import { getTestIdAttributes } from '../../kernel/test_attributes'
import { defineTexts } from '../../kernel/texts'
import { hasPermission } from '../../models/camera/device_access_rights'
import type { GalleryItemModel, ImageTagModel } from '../../models/gallery/gallery_item_model'
import { getTagLabelAndColors } from '../../models/gallery/recognized_animals_and_boxes'
import text from '../../theme/text.module.css'
import { TagsWrapperWidget } from '../../widgets/filters/tag_chips'
import { ConfirmationDialog } from '../../widgets/frames/confirmation_dialog'
import { Button } from '../../widgets/touch/button'
import { tagSelectionRoute } from '../tags/tags_routes'
import { MediaActionsBloc } from './media_actions_bloc'
import { hasLoadedMediaDetails } from './media_details_bloc'
import styles from './media_tags.module.css'

const texts = defineTexts({
  tags: 'Tags',
  tagsAdd: 'Add tags',
  // `tag` is the display label from `getTagLabelAndColors`, not the stored name that the request
  // uses.
  tagsDeleteTitle: (tag: string) => `Remove “${tag}”?`,
  tagsDeleteContent: 'It’ll be removed for everyone, but only from this photo or video.',
  actionDelete: 'Remove',
  saving: { done: 'The tags are saved.', failed: 'The tags weren’t saved. Try again.' },
})

/** The tags of an item. Users with the permission can add and remove tags. */
export function MediaTags({ item }: { readonly item: GalleryItemModel }) {
  const actions = useDependency(MediaActionsBloc)
  const tags = useDependency(TagsUseCase)
  const feedback = useDependency(Feedback)
  const analytics = useDependency(AnalyticsUseCase)
  const router = useRouter()
  const mode = useObservableValue(useDependency(SpecialModeUseCase).mode)
  // Without either device there is nothing to check the permission against, so the tags are
  // read-only.
  const device = item.device ?? item.detachedDevice
  const canManage = device !== undefined && hasPermission(device, 'tagManagement')
  // Several image tags can share a name, so Deer, Deer, Fox gives two names. From here on a tag is
  // identified by its name alone.
  const names = [...new Set(item.imageTags.map(({ name }) => name))]
  // This return must stay below the hooks, which have to run in the same order on each render. A
  // user who can manage tags still gets the empty section, because it holds the button to add the
  // first one.
  if (!canManage && names.length === 0) return null

  const showDemoMessage = () => feedback.showMessage(commonTexts.notSupportedInDemoModeError)
  const save = async (request: Promise<void>, change: (tags: readonly ImageTagModel[]) => ImageTagModel[]) => {
    // Chaining with `then` leaves the item unchanged if the request is rejected, and the rejection
    // still reaches `feedback.change`.
    const saved = request.then(() =>
      actions.showAcceptedChange(item, ({ imageTags }) => ({ imageTags: change(imageTags) })),
    )
    await feedback.change(saved, texts.saving)
  }
  const add = async () => {
    if (mode === 'demo') return showDemoMessage()
    analytics.track('Gallery Media Detail_Add Tag')
    // The current names go along to the selection page. If it returns undefined or an empty list,
    // no request is sent.
    const added = await router.push(tagSelectionRoute, names)
    if (added?.length) await save(tags.addTags([item], added), saved => [...saved, ...added.map(newTag)])
  }
  const remove = async (name: string) => {
    if (mode === 'demo') return showDemoMessage()
    const properties = { 'Tag Selected': name }
    analytics.track('Gallery Media Detail_Delete Tag', properties)
    // The dialog's answer is needed for both the tracking and the request, so nothing is removed
    // before it closes.
    const isWanted = await feedback.dialog(ConfirmationDialog, {
      title: texts.tagsDeleteTitle(getTagLabelAndColors(name).label),
      message: texts.tagsDeleteContent,
      action: texts.actionDelete,
      tone: 'danger',
    })
    analytics.track(
      isWanted ? 'Gallery Media Detail_Delete Tag_Confirm' : 'Gallery Media Detail_Remove Tag_Cancel',
      properties,
    )
    // The filter drops each image tag with this name. If one duplicate stayed, `names` would still
    // contain it and the chip would remain.
    if (isWanted) await save(tags.removeTag(item, name), saved => saved.filter(tag => tag.name !== name))
  }
  return (
    <section className={styles.tags}>
      <h2 className={text.titleMedium}>{texts.tags}</h2>
      <TagsWrapperWidget
        tags={names}
        onRemove={canManage ? name => void feedback.runIfConnected(() => remove(name)) : undefined}
      />
      {canManage && (
        <Button
          icon={Plus}
          className={styles.add}
          disabled={mode !== 'demo' && !hasLoadedMediaDetails(item)}
          {...getTestIdAttributes('mediaDetails_add_tag')}
          onClick={() => void feedback.runIfConnected(add)}
        >
          {texts.tagsAdd}
        </Button>
      )}
    </section>
  )
}

/**
 * Only the name is known at this point, so both identifiers stay undefined.
 */
const newTag = (name: string): ImageTagModel => ({ name, imageGuid: undefined, tagId: undefined })
