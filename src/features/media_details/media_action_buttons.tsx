import { type RefObject, useRef } from 'react'
import { useFeatureFlag } from '../../diagnostics/feature_flags/use_feature_flag'
import { GalleryBloc } from '../../domain/gallery/gallery_bloc'
import { Feedback } from '../../kernel/feedback'
import { useDependency } from '../../kernel/page_context'
import { useObservableValue } from '../../kernel/state'
import { getTestIdAttributes } from '../../kernel/test_attributes'
import { hasPermission } from '../../models/camera/device_access_rights'
import { type ColorizationType, hasColorizedPhoto } from '../../models/gallery/colorization'
import type { GalleryItemModel } from '../../models/gallery/gallery_item_model'
import { isVideo, isVideoOrPreview } from '../../models/gallery/media_kind_and_quality'
import { getVideoUrl } from '../../models/gallery/media_url'
import { PreferenceStore } from '../../storage/preference_store'
import text from '../../theme/text.module.css'
import { ConfirmationDialog } from '../../widgets/frames/confirmation_dialog'
import { Colorized, Enhanced, Standard } from '../../widgets/icons/assets/gallery'
import { Delete, FavoriteFilled, FavoriteLine, ShareDots } from '../../widgets/icons/assets/media_details'
import { Icon, type IconComponent } from '../../widgets/icons/icon'
import { useShareMedia } from '../../widgets/sharing/use_share_media'
import { ConvertVideoBloc } from './convert_video_bloc'
import styles from './media_action_buttons.module.css'
import { MediaActionsBloc } from './media_actions_bloc'
import { mediaActionsTexts as texts } from './media_actions_texts'
import { currentItem, MediaDetailsBloc } from './media_details_bloc'
import { PhotoColorizationHint, photoColorizationHintSeenPreference } from './photo_colorization_hint'

interface Tool {
  readonly key: string
  readonly icon: IconComponent
  readonly label: string
  readonly onTap: () => void
  /** Whether a toggle button is on. Undefined for other buttons. */
  readonly isOn?: boolean
  readonly isWorking?: boolean
  readonly isDisabled?: boolean
  readonly ref?: RefObject<HTMLButtonElement | null>
}

/**
 * The actions for the current item. They are at the bottom in portrait orientation, and in the app bar in landscape.
 */
export function MediaActionButtons({ place }: { readonly place: 'foot' | 'bar' }) {
  const item = useObservableValue(useDependency(MediaDetailsBloc).place, currentItem)
  return (
    <div className={styles.tools} data-place={place} role="toolbar" aria-label={texts.tools}>
      {item && <Tools item={item} />}
    </div>
  )
}

function Tools({ item }: { readonly item: GalleryItemModel }) {
  const colors = useRef<HTMLButtonElement>(null)
  const tools: readonly (Tool | false)[] = [useFavorite(item), useColors(item, colors), useShare(item), useDelete(item)]
  // The buttons are disabled while the list comes from the cache: the item may no longer exist on the server.
  const isFromServer = useObservableValue(useDependency(GalleryBloc).imageLists, ({ data }) => data?.source === 'cloud')
  const buttons = tools
    .filter(tool => tool !== false)
    .map(({ key, icon, label, onTap, isOn, isWorking = false, isDisabled = false, ref }) => (
      <button
        key={key}
        ref={ref}
        type="button"
        className={`${styles.tool} ${text.labelMedium}`}
        aria-pressed={isOn}
        aria-busy={isWorking || undefined}
        data-working={isWorking}
        disabled={!isFromServer || isDisabled}
        onClick={() => isWorking || onTap()}
        {...getTestIdAttributes(key, { label })}
      >
        <Icon of={icon} />
        <span className={styles.word}>{label}</span>
      </button>
    ))
  return (
    <>
      {buttons}
      {hasColors(item) && <PhotoColorizationHint control={colors} />}
    </>
  )
}

const isAllowed = ({ device }: GalleryItemModel, permission: 'favoritePhoto' | 'removePhoto'): boolean =>
  !device || hasPermission(device, permission)

function useFavorite(item: GalleryItemModel): Tool | false {
  const actions = useDependency(MediaActionsBloc)
  const isOn = item.isFavorite === true
  return (
    item.device !== undefined &&
    isAllowed(item, 'favoritePhoto') && {
      key: 'media_detail_favorite',
      icon: isOn ? FavoriteFilled : FavoriteLine,
      label: texts.favorite,
      isOn,
      onTap: () => void actions.toggleFavorite(item),
    }
  )
}

const hasColors = (item: GalleryItemModel) =>
  hasColorizedPhoto(item, 'enhanced') && hasColorizedPhoto(item, 'colorized')

const versionIcons: Readonly<Record<ColorizationType, IconComponent>> = {
  none: Standard,
  enhanced: Enhanced,
  colorized: Colorized,
}

function useColors(item: GalleryItemModel, ref: RefObject<HTMLButtonElement | null>): Tool | false {
  const actions = useDependency(MediaActionsBloc)
  const feedback = useDependency(Feedback)
  const version = useDisplayedNightPhotoVersion(item)
  const isWorking = useObservableValue(actions.coloring).has(item.imageGuid)
  const preferences = useDependency(PreferenceStore)
  const ask = async () => {
    feedback.clearMessage()
    if (!hasColors(item)) preferences.set(photoColorizationHintSeenPreference, true)
    try {
      await actions.recolor(item)
    } catch {
      feedback.showMessage(texts.colorizationError, { type: 'error' })
    }
  }
  return (
    item.isGrayscale &&
    !isVideo(item) && {
      key: 'colorization_Icon',
      ref,
      icon: versionIcons[version],
      label: texts.colors[version],
      isWorking,
      onTap: () => void feedback.runIfConnected(ask),
    }
  )
}

/** Returns which version of a night photo is shown: the original (`none`), the enhanced or the colorized one. */
export function useDisplayedNightPhotoVersion({ imageGuid }: GalleryItemModel): ColorizationType {
  const { guid, version } = useObservableValue(useDependency(MediaActionsBloc).colorization)
  return guid === imageGuid ? version : 'none'
}

function useShare(item: GalleryItemModel): Tool {
  const actions = useDependency(MediaActionsBloc)
  const shareMedia = useShareMedia()
  const conversion = useDependency(ConvertVideoBloc)
  const version = useDisplayedNightPhotoVersion(item)
  const share = () => {
    actions.track('Gallery Media Detail_Share', item, { 'Nocterra State': version === 'none' ? 'off' : version })
    void shareMedia([item], version, shared => conversion.fileOf(shared))
  }
  return {
    key: 'media_detail_share',
    icon: ShareDots,
    label: texts.share,
    // A preview without a video file can't be shared.
    isDisabled: isVideo(item) && !getVideoUrl(item),
    onTap: share,
  }
}

function useDelete(item: GalleryItemModel): Tool | false {
  const actions = useDependency(MediaActionsBloc)
  const feedback = useDependency(Feedback)
  const hasTrash = useFeatureFlag('deletedMedia')
  const isBusy = useObservableValue(actions.coloring).has(item.imageGuid)
  const ask = async () => {
    actions.track('Gallery Media Detail_Delete', item)
    const question = {
      title: texts.deleteTitle[isVideoOrPreview(item) ? 'video' : 'photo'],
      message: hasTrash ? texts.deleteToTrash : texts.deleteForGood,
      action: texts.delete,
      tone: 'danger',
    } as const
    const isSure = await feedback.dialog(ConfirmationDialog, question, { closesOnOutsideTap: false })
    actions.track(`Gallery Media Detail_Delete ${isSure ? 'confirm' : 'cancel'}`, item)
    if (!isSure) return
    const deletion = actions.delete(item)
    // This only rejects if the user has stopped waiting for the deletion. Then no error message is necessary.
    await feedback.whileLoading(deletion).catch(() => {})
    // The focus is on "Delete" again, which now deletes the next item. So screen reader users have to know that this
    // one is gone.
    if (await deletion) feedback.announce(texts.deleted)
  }
  return (
    isAllowed(item, 'removePhoto') && {
      key: 'media_detail_delete',
      icon: Delete,
      label: texts.delete,
      isDisabled: isBusy,
      onTap: () => void ask(),
    }
  )
}
