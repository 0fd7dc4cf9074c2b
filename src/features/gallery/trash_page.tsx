/*
 * Shows the media in the trash and lets the user select them, then restore or delete them for
 * good. One `TrashBloc` holds the list, the total and the selection; the page passes it to its
 * parts, and each part subscribes to the values that it needs. A tap in the grid changes only the
 * selection in the bloc, and the app bar and the footer follow from there. Without a selection,
 * the bar shows the title and the footer is absent.
 */
import { Info, Trash2 } from 'lucide-react'
import { useCallback, useRef, useState } from 'react'
import { first } from 'rxjs'
import { useServerDataUpdates } from '../../cloud/use_server_data'
import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { countSelectedMedia } from '../../domain/gallery/gallery_selection'
import { useBackHandler, useDependency, useOnPageOpen } from '../../kernel/page_context'
import type { PageProps } from '../../kernel/route'
import type { DependencyScope } from '../../kernel/scope'
import { useObservableValue } from '../../kernel/state'
import type { GalleryItemModel } from '../../models/gallery/gallery_item_model'
import text from '../../theme/text.module.css'
import { AppBar } from '../../widgets/frames/app_bar'
import { Icon } from '../../widgets/icons/icon'
import { LoadableView } from '../../widgets/states/loadable_view'
import {
  GalleryShaderProgressWidget,
  PlaceholderWidget,
} from '../../widgets/states/placeholders_and_shimmering_skeletons'
import { Button } from '../../widgets/touch/button'
import { GalleryGrid } from './gallery_grid'
import type { TrashPageArgs } from './gallery_routes'
import { galleryTexts } from './gallery_texts'
import { getGalleryColumnCount } from './grid_layout'
import { SelectionAppBar } from './selection_app_bar'
import { TileSizeToggle } from './tile_size_toggle'
import type { GalleryViewMode } from './tile_sizes'
import { TrashBloc } from './trash_bloc'
import styles from './trash_page.module.css'
import { trashTexts as texts } from './trash_texts'
import { useTrashActions } from './use_trash_actions'

/**
 * Has to run before the page renders, since `TrashPage` gets its bloc from the scope with
 * `useDependency(TrashBloc)`. It binds the factory, not a finished bloc.
 */
export function registerPageDependencies(scope: DependencyScope): void {
  scope.bind(TrashBloc, TrashBloc.make)
}

/** Tile sizes that the trash offers: large ones to look at each photo, small ones to decide quickly. */
const trashSizes: readonly GalleryViewMode[] = ['small', 'large']

/** The trash. A tap selects a photo instead of opening it: photos in the trash can only be restored or deleted. */
export default function TrashPage({ argument }: PageProps<TrashPageArgs>) {
  const trash = useDependency(TrashBloc)
  const analytics = useDependency(AnalyticsUseCase)
  // Kept in the page only, so the trash starts with large tiles whenever it's mounted again.
  const [size, setSize] = useState<GalleryViewMode>('large')
  // Before the first load, `data` is undefined, and `undefined === 0` is false. So the size toggle
  // is hidden only once the list is known to be empty, not while it loads.
  const isEmpty = useObservableValue(trash.lists, ({ data }) => data?.items.length === 0)
  useOnPageOpen(() => {
    const event = argument.from === 'gallery' ? 'Gallery_Deleted Media' : 'Deleted Media'
    // The total is undefined until the server has counted. `first` waits for a number, where 0
    // counts too, and then ends the subscription. So the event is sent once, and totals that
    // change later through restoring or deleting don't send it again.
    trash.total
      .pipe(first(total => total !== undefined))
      .subscribe(total => analytics.track(event, { 'Media Count in Trash Can': total }))
  })
  // During a selection, don't reload: after "select all", media that arrive would be selected, too.
  const isChoosing = useObservableValue(trash.selection.chosen, chosen => chosen !== undefined)
  useServerDataUpdates(isChoosing ? undefined : trash.request)
  return (
    <main className={styles.page}>
      <TrashBar trash={trash} />
      <p className={`${styles.note} ${text.bodyMedium}`}>
        <Icon of={Info} size={20} />
        {texts.deletedMediaRetentionBanner}
      </p>
      <div className={styles.tools}>
        <TrashCount trash={trash} />
        {!isEmpty && <TileSizeToggle chosen={size} onChoose={setSize} offered={trashSizes} />}
      </div>
      <TrashBody trash={trash} size={size} />
      <TrashActions trash={trash} />
    </main>
  )
}

function TrashBar({ trash }: { readonly trash: TrashBloc }) {
  const chosen = useObservableValue(trash.selection.chosen)
  const { items = [] } = useObservableValue(trash.lists).data ?? {}
  // The count is loaded separately from the list and may arrive later or fail. With 60 items
  // listed and no total yet, this gives 60 instead of 0, so the bar never shows a total below what
  // the user can see.
  const total = Math.max(useObservableValue(trash.total) ?? 0, items.length)
  const analytics = useDependency(AnalyticsUseCase)
  const end = () => trash.selection.end()
  // While a selection is open, going back ends it instead of leaving the page. This hook has to
  // stay above the early return, since React needs the same hooks in the same order at each
  // render.
  useBackHandler(chosen !== undefined, end)
  if (!chosen) return <AppBar title={texts.deletedMediaPageTitle} />
  const toggleAll = () => {
    trash.selection.toggleAll()
    // Reads the selection from the bloc again, since `chosen` still holds the value from the last
    // render. `toggleAll` may also have deselected everything, which isn't tracked.
    const isAll = trash.selection.chosen.value?.allUploadedUntil !== undefined
    if (isAll) analytics.track('Deleted Media_Select All', { 'Media Count in Trash Can': total })
  }
  return (
    <SelectionAppBar
      count={countSelectedMedia(chosen, items, total)}
      total={total}
      canChooseAll={items.length > 0}
      onToggleAll={toggleAll}
      onEnd={end}
    />
  )
}

function TrashCount({ trash }: { readonly trash: TrashBloc }) {
  const total = useObservableValue(trash.total)
  // Stays blank both while the total is unknown and when it is 0; the placeholder in the body
  // covers the empty trash.
  return <span className={text.bodyMedium}>{total ? galleryTexts.mediaCount(total) : ''}</span>
}

/** The buttons of the trash. They have text instead of icons, since deleting can't be undone. */
function TrashActions({ trash }: { readonly trash: TrashBloc }) {
  const chosen = useObservableValue(trash.selection.chosen)
  const { items = [] } = useObservableValue(trash.lists).data ?? {}
  const total = useObservableValue(trash.total)
  const run = useTrashActions(trash)
  if (!chosen) return null
  // A selection can be open although it counts no media. The buttons then stay visible but
  // disabled, so that `run` doesn't start with nothing to change.
  const isNothing = countSelectedMedia(chosen, items, total) === 0
  return (
    <footer className={styles.actions}>
      <Button tone="danger" disabled={isNothing} onClick={() => void run('remove')}>
        {texts.actionRemove}
      </Button>
      <Button look="filled" disabled={isNothing} onClick={() => void run('restore')}>
        {texts.actionRestore}
      </Button>
    </footer>
  )
}

function TrashBody({ trash, size }: { readonly trash: TrashBloc; readonly size: GalleryViewMode }) {
  const lists = useObservableValue(trash.lists)
  const chosen = useObservableValue(trash.selection.chosen)
  const total = useObservableValue(trash.total)
  const scroller = useRef<HTMLDivElement>(null)
  // Stays the same function as long as the bloc does, so a changed total or selection doesn't hand
  // the grid a new callback.
  const choose = useCallback((item: GalleryItemModel) => trash.selection.toggle(item), [trash])
  // True when all listed items are done but the server has more, as after deleting the whole first
  // page one by one: the bloc then reloads while the list has 0 items and the total isn't 0.
  // Passing a loading state without data shows the skeleton; otherwise the page could claim for a
  // moment that the trash is empty.
  const isBetweenPages = lists.status === 'loading' && lists.data?.items.length === 0 && Boolean(total)
  return (
    <div className={styles.body}>
      <LoadableView
        value={isBetweenPages ? { status: 'loading' } : lists}
        skeleton={<GalleryShaderProgressWidget crossAxisCount={getGalleryColumnCount(size, innerWidth)} rows={12} />}
        failed={texts.failed}
        failedIcon={Trash2}
        onRetry={() => void trash.request.reload()}
      >
        {data =>
          data.items.length === 0 ? (
            <PlaceholderWidget title={texts.emptyTitle} message={texts.emptyHint} image={Trash2} ignoreConnectivity />
          ) : (
            <GalleryGrid
              gallery={trash}
              lists={data}
              mode={size}
              scroller={scroller}
              chosen={chosen}
              onOpen={choose}
              onFavorite={undefined}
            />
          )
        }
      </LoadableView>
    </div>
  )
}
