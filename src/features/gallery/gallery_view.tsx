import { CircleExclamationPoint } from 'lucide-react'
import { useCallback, useRef, useState } from 'react'
import { useServerDataUpdates } from '../../cloud/use_server_data'
import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { useLoadDevicesIfMissing } from '../../domain/devices/use_device'
import { CloudGalleryUseCase } from '../../domain/gallery/cloud_gallery_use_case'
import { FilterBloc } from '../../domain/gallery/filter_bloc'
import { GalleryBloc } from '../../domain/gallery/gallery_bloc'
import { countPhotosAndVideos } from '../../domain/gallery/photo_and_video_count'
import { commonTexts } from '../../kernel/common_texts'
import { useDependency, useOnPageOpen, useRouter } from '../../kernel/page_context'
import { useObservableValue } from '../../kernel/state'
import { getTestIdAttributes } from '../../kernel/test_attributes'
import { NetworkImageLoader } from '../../media/network_image_loader'
import { type CameraInGalleryFilter, unrestrictedGalleryFilter } from '../../models/gallery/filter_model'
import type { GalleryItemModel } from '../../models/gallery/gallery_item_model'
import { useStoredPreference } from '../../storage/preference_store'
import text from '../../theme/text.module.css'
import { AppBar } from '../../widgets/frames/app_bar'
import { ModeBanner } from '../../widgets/frames/demo_mode_banner'
import { SkipOverListButton } from '../../widgets/frames/skip_over_list_button'
import {
  createTryAgainAction,
  GalleryShaderProgressWidget,
  PlaceholderWidget,
  useIsOffline,
} from '../../widgets/states/placeholders_and_shimmering_skeletons'
import { Button } from '../../widgets/touch/button'
import { PullToRefresh } from '../../widgets/touch/pull_to_refresh'
import { mediaDetailsRoute } from '../media_details/media_details_routes'
import { EmptyGalleryPlaceholder, FilterButton, GalleryFilterChips } from './gallery_filter_bar'
import { GalleryGrid } from './gallery_grid'
import { GalleryMenu } from './gallery_menu'
import { galleryTexts } from './gallery_texts'
import styles from './gallery_view.module.css'
import { getGalleryColumnCount } from './grid_layout'
import { NewImagesBubble } from './new_images_bubble'
import { GallerySelectionAppBar } from './selection_bar'
import { TileSizeToggle } from './tile_size_toggle'
import { type GalleryViewMode, galleryTileSizePreference } from './tile_sizes'
import { useLongPress } from './use_long_press'

const sizeEvents: Readonly<Record<GalleryViewMode, string>> = {
  small: 'Gallery_Small View',
  medium: 'Gallery_Medium View',
  large: 'Gallery_Large View',
}

interface GalleryViewProps {
  readonly title: string
  /** Whether the title is a name given by the user, which is shown unchanged. */
  readonly isName?: boolean
  readonly hasBack: boolean
  /** Filters the gallery by this camera when it opens. */
  readonly camera?: CameraInGalleryFilter | undefined
  /** Shows large tiles at first, because the user has tapped a large photo. */
  readonly beginsLarge?: boolean | undefined
  /**
   * Called with the tapped item if the gallery is used to choose a photo. In this case, the user can't delete or change
   * any photos.
   */
  readonly onPick?: ((item: GalleryItemModel) => void) | undefined
}

/** The gallery of all cameras or of one: the app bar, the filter, and the grid or a placeholder. */
export function GalleryView({ title, isName = false, hasBack, camera, beginsLarge, onPick }: GalleryViewProps) {
  const gallery = useDependency(GalleryBloc)
  const total = useObservableValue(gallery.total)
  const filters = useDependency(FilterBloc)
  const isChoosing = useObservableValue(gallery.selection.chosen, chosen => chosen !== undefined)
  const [size, setSize] = useTileSize(beginsLarge)
  // Filter by the camera only when the page opens. Afterwards, the user's own filter stays.
  useOnPageOpen(() => camera && filters.applyFilter({ ...unrestrictedGalleryFilter, cameras: [camera] }))
  useServerDataUpdates(gallery)
  // Without the devices, the selected photos can't be changed.
  useLoadDevicesIfMissing()
  return (
    <main className={styles.page}>
      {isChoosing ? (
        <GallerySelectionAppBar gallery={gallery} />
      ) : (
        <AppBar
          hasBack={hasBack}
          isName={isName}
          title={
            <>
              <span className={styles.title}>{title}</span>{' '}
              {total ? <MediaCount gallery={gallery} total={total} /> : null}
            </>
          }
        >
          <FilterButton />
          <TileSizeToggle chosen={size} onChoose={setSize} />
          {!onPick && <GalleryMenu gallery={gallery} />}
        </AppBar>
      )}
      <ModeBanner />
      {/* The filter can't be changed in selection mode: selected photos could disappear. */}
      <GalleryFilterChips isInert={isChoosing} />
      <GalleryBody gallery={gallery} mode={size} onPick={onPick} />
    </main>
  )
}

/** The tile size. The user's choice is saved for all galleries. */
function useTileSize(beginsLarge = false) {
  const analytics = useDependency(AnalyticsUseCase)
  const [savedSize, saveSize] = useStoredPreference(galleryTileSizePreference)
  const [isLarge, setIsLarge] = useState(beginsLarge)
  const choose = (size: GalleryViewMode) => {
    setIsLarge(false)
    saveSize(size)
    analytics.track(sizeEvents[size])
  }
  return [isLarge ? 'large' : savedSize, choose] as const
}

/**
 * Shows the number of photos and videos. The words are separate elements, so that they can be hidden if space is tight.
 */
function MediaCount({ gallery, total }: { gallery: GalleryBloc; total: number }) {
  const items = useObservableValue(gallery.imageLists, ({ data }) => data?.items)
  const hasOnlyVideos = useObservableValue(gallery.filter, ({ onlyVideo }) => onlyVideo)
  const videos = hasOnlyVideos ? total : items?.length === total ? countPhotosAndVideos(items).videos : undefined
  const isOneKind = videos === 0 || videos === total
  const label = galleryTexts.mediaCount(total, isOneKind ? videos : undefined)
  // Unlike `\s`, this doesn't match the thin space that large numbers contain outside the US.
  const [count, ...words] = label.split(/[ \u00a0]/)
  return (
    <span
      className={`${styles.count} ${text.labelMedium}`}
      {...getTestIdAttributes('gallery_page_snapshot_count', { value: label })}
    >
      <span>{count} </span>
      <span>{words.join(' ')}</span>
    </span>
  )
}

interface GalleryBodyProps extends Pick<GalleryViewProps, 'onPick'> {
  readonly gallery: GalleryBloc
  readonly mode: GalleryViewMode
}

function GalleryBody({ gallery, mode, onPick }: GalleryBodyProps) {
  const router = useRouter()
  const images = useDependency(NetworkImageLoader)
  const state = useObservableValue(gallery.imageLists)
  // Until the cameras are loaded, the app doesn't know which of them are shared as view-only. The user can't mark
  // photos of such cameras as favorites, so the favorite buttons appear once the cameras are loaded.
  const areCamerasKnown = useObservableValue(
    useDependency(CloudGalleryUseCase).devicesByCloudId,
    devices => devices !== undefined,
  )
  const isOffline = useIsOffline()
  const scroller = useRef<HTMLDivElement>(null)
  const open = useCallback(
    (item: GalleryItemModel) => {
      if (onPick) return onPick(item)
      if (gallery.selection.chosen.value) return gallery.selection.toggle(item)
      gallery.newMarks.removeAfterOpening(item)
      void router.push(mediaDetailsRoute, { position: gallery.indexOf(item.imageGuid), guid: item.imageGuid })
    },
    [gallery, router, onPick],
  )
  const toggleFavorite = useCallback(
    (item: GalleryItemModel) => void gallery.favorites.update(item, !item.isFavorite),
    [gallery],
  )
  const chosen = useObservableValue(gallery.selection.chosen)
  const longPress = useLongPress(!onPick && state.data?.source === 'cloud', guid => {
    const item = gallery.itemAt(gallery.indexOf(guid))
    if (item) gallery.selection.toggle(item)
  })
  const refresh = async () => {
    await gallery.refresh()
    images.refreshes.next()
  }
  const lists = state.data

  if (!lists && state.status === 'failed') {
    return (
      <PlaceholderWidget
        title={galleryTexts.galleryError}
        message={galleryTexts.galleryErrorHint}
        image={CircleExclamationPoint}
        action={createTryAgainAction(() => void gallery.refresh())}
      />
    )
  }
  // All loaded photos were deleted, and more are loading.
  const isBetweenPages = lists?.items.length === 0 && state.status === 'loading' && Boolean(gallery.total.value)
  if (!lists || isBetweenPages) {
    return (
      <div className={styles.waiting}>
        <GalleryShaderProgressWidget crossAxisCount={getGalleryColumnCount(mode, innerWidth)} rows={12} />
      </div>
    )
  }
  const hasGrid = lists.items.length > 0 || lists.expectedNew > 0
  return (
    <div className={styles.body} data-problem={state.status === 'failed'} {...longPress}>
      {hasGrid && <SkipOverListButton list={scroller} />}
      {hasGrid ? (
        <GalleryGrid
          gallery={gallery}
          lists={lists}
          mode={mode}
          scroller={scroller}
          chosen={chosen}
          onOpen={open}
          onFavorite={!chosen && !onPick && lists.source === 'cloud' && areCamerasKnown ? toggleFavorite : undefined}
        />
      ) : (
        <div ref={scroller} className={styles.empty}>
          <EmptyGalleryPlaceholder />
        </div>
      )}
      {!chosen && <NewImagesBubble gallery={gallery} mode={mode} />}
      {/* The key restarts it if the scrolling element changes. */}
      {!chosen && <PullToRefresh key={String(hasGrid)} scroller={scroller} onRefresh={refresh} />}
      {state.status === 'failed' && (
        <div className={styles.problem} role="alert" data-offline={isOffline}>
          <span className={text.bodyMedium}>
            {lists.source === 'cache' ? galleryTexts.galleryRestError : galleryTexts.galleryRefreshError}
          </span>
          <Button onClick={() => void refresh()}>{commonTexts.actionTryAgain}</Button>
        </div>
      )}
    </div>
  )
}
