/*
 * Shows one photo or video at full size between its two neighbors, under an app bar and, in
 * portrait orientation, above an information panel and a footer. MediaDetailsBloc holds the list
 * and the current index as `place`, which the pager, the title and the panel read, so that a step
 * moves them together. A MediaGestures object stands between the user and the bloc: it gets the
 * size of the view, the elements to move and the arrow keys, and asks the bloc to step. Hooks
 * connect both to the window, the router and the gallery's updates for as long as the page is
 * mounted.
 */
import { ImageOff, PawPrint } from 'lucide-react'
import {
  type ReactNode,
  type RefObject,
  useCallback,
  useDeferredValue,
  useEffect,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from 'react'
import { flushSync } from 'react-dom'
import { combineLatest } from 'rxjs'
import { useServerData, useServerDataUpdates } from '../../cloud/use_server_data'
import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { Gatekeeper } from '../../diagnostics/feature_flags/gatekeeper'
import { useLoadDevicesIfMissing } from '../../domain/devices/use_device'
import { GalleryBloc } from '../../domain/gallery/gallery_bloc'
import { galleryErrorTexts } from '../../domain/gallery/gallery_error_texts'
import { SpecialModeUseCase } from '../../domain/session/demo_mode/special_mode_use_case'
import { Feedback } from '../../kernel/feedback'
import { useBackHandler, useDependency, useRouter } from '../../kernel/page_context'
import type { PageProps } from '../../kernel/route'
import type { DependencyScope } from '../../kernel/scope'
import { useObservableValue } from '../../kernel/state'
import { getTestIdAttributes } from '../../kernel/test_attributes'
import type { GalleryItemModel } from '../../models/gallery/gallery_item_model'
import { isVideo, maxZoomScale } from '../../models/gallery/media_kind_and_quality'
import { getMediaKindName } from '../../models/gallery/media_kind_texts'
import { animalRecognitionBoxesPreference } from '../../storage/display_preferences'
import { useStoredPreference } from '../../storage/preference_store'
import screenReader from '../../theme/screen_reader_only.module.css'
import { addThousandsSeparators } from '../../utils/text'
import { AppBar, AppBarButton } from '../../widgets/frames/app_bar'
import { ModeBanner } from '../../widgets/frames/demo_mode_banner'
import { createTryAgainAction, PlaceholderWidget } from '../../widgets/states/placeholders_and_shimmering_skeletons'
import { BuckScoringBloc } from './buck_score/buck_scoring_bloc'
import { ConvertVideoBloc } from './convert_video_bloc'
import { leaveFullScreen } from './full_screen'
import { MediaInformationPanel } from './information_panel'
import { MediaActionButtons } from './media_action_buttons'
import { MediaActionsBloc } from './media_actions_bloc'
import {
  currentItem,
  type GalleryItemsAndCurrentIndex,
  hasLoadedMediaDetails,
  MediaDetailsBloc,
} from './media_details_bloc'
import styles from './media_details_page.module.css'
import type { MediaDetailsArgs } from './media_details_routes'
import { mediaDetailsTexts as texts } from './media_details_texts'
import { MediaFooter } from './media_footer'
import { MediaGestures } from './media_gestures'
import { LoadingMoreMediaSpinner, MediaPagerItem } from './media_pager_item'
import { PanoramaViewingDirectionState } from './panorama_viewing_direction_state'
import { PhotoOrVideoRequestProgress } from './photo_or_video_request_progress'
import { canMediaHaveRecognizedAnimals } from './recognition_boxes'

/**
 * GalleryBloc isn't bound here, so the scope has to get it from somewhere else. The page for a
 * linked item binds a gallery of one item and then calls this function.
 */
export function registerPageDependencies(scope: DependencyScope, argument: MediaDetailsArgs): void {
  scope.bind(MediaDetailsBloc, get => new MediaDetailsBloc(get(GalleryBloc), argument))
  scope.bind(MediaActionsBloc, MediaActionsBloc.of)
  scope.bind(BuckScoringBloc, BuckScoringBloc.of)
  scope.bind(ConvertVideoBloc, ConvertVideoBloc.of)
  scope.bind(PanoramaViewingDirectionState, () => new PanoramaViewingDirectionState())
}

/**
 * Heights in pixels. `useLayout` adds them up instead of measuring the elements, so they have to
 * agree with the styles of the bar and the banner. Together they take 116 pixels.
 */
const barHeight = 56
const bannerHeight = 60
/** The maximum zoom of videos. It's lower than for some photos, which have a high-quality version to zoom into. */
const largestVideoZoom = 4

/** One photo or video at full size. Swiping shows its neighbors in the gallery's list. */
export default function MediaDetailsPage({ close }: PageProps<MediaDetailsArgs>) {
  const gallery = useDependency(GalleryBloc)
  const bloc = useDependency(MediaDetailsBloc)
  // A failed request counts only while there is nothing to show. If a reload fails but older items
  // are still in the list, the pager stays.
  const hasFailed = useObservableValue(gallery.imageLists, isFailedEmpty)
  const isFromServer = useObservableValue(gallery.imageLists, ({ data }) => data?.source === 'cloud')
  const gestures = useGestures(bloc)
  const { surface, isPortrait } = useLayout(gestures)
  useKeys(gestures)
  useEvents(bloc, close)
  // Don't reload a list that the server has sent: if another phone has deleted the open item, a tap on "Delete" would
  // mean the next one.
  useServerDataUpdates(isFromServer && !hasFailed ? undefined : gallery.request)
  useServerDataUpdates(bloc.details)
  useLoadDevicesIfMissing()

  // The information panel and the footer exist only in portrait orientation. In landscape
  // orientation, the top bar takes over the action buttons.
  return (
    <main className={styles.view} data-black ref={surface}>
      <TopBar hasTools={!isPortrait}>{isPortrait && <PhotoOrVideoRequestProgress gestures={gestures} />}</TopBar>
      {hasFailed ? (
        <PlaceholderWidget
          image={ImageOff}
          title={texts.galleryErrorTitle}
          action={createTryAgainAction(() => void gallery.refresh())}
        />
      ) : (
        <div className={styles.lift} ref={gestures.refs.lift}>
          <div className={styles.track} ref={gestures.refs.track} {...getTestIdAttributes('mediaDetails_pager')}>
            <Pages gestures={gestures} isPortrait={isPortrait} />
          </div>
        </div>
      )}
      {isPortrait && <Information gestures={gestures} />}
      {isPortrait && <MediaFooter gestures={gestures} />}
    </main>
  )
}

/** Renders only the current page and its two neighbors. */
function Pages({ gestures, isPortrait }: { gestures: MediaGestures; isPortrait: boolean }) {
  const gallery = useDependency(GalleryBloc)
  const { items, index, hasNext } = useObservableValue(useDependency(MediaDetailsBloc).place)
  const [hasBoxes] = useStoredPreference(animalRecognitionBoxesPreference)
  // Keeps its identity between renders, so that a step doesn't hand the pager items a new
  // function.
  const onExpired = useCallback((item: GalleryItemModel) => void gallery.renewAddresses(item), [gallery])
  // The GUID as the key lets React keep a page's elements when its offset changes. With index 4,
  // items 3, 4 and 5 are rendered. After a step to 5, items 4 and 5 stay mounted with new offsets,
  // and just item 6 is created.
  return [-1, 0, 1].map(offset => {
    const item = items[index + offset]
    if (item)
      return <MediaPagerItem key={item.imageGuid} {...{ item, offset, gestures, hasBoxes, isPortrait, onExpired }} />
    // The spinner takes the place right behind the last item. With 20 items and index 19, offset 1
    // gives 20, so it shows if the gallery has more. With an empty list and index 0, it is the
    // current page itself, whatever `hasNext` says.
    const isBehindLast = index + offset === items.length && (hasNext || items.length === 0)
    return isBehindLast && <LoadingMoreMediaSpinner key="waiting" offset={offset} />
  })
}

/**
 * A list without data counts as empty, too, since the negation of an undefined length is true.
 */
const isFailedEmpty = ({ status, data }: GalleryBloc['imageLists']['value']): boolean =>
  status === 'failed' && !data?.items.length

function useGestures(bloc: MediaDetailsBloc): MediaGestures {
  // The effects in `useLayout` and `useKeys` depend on this object. A new one on each render would
  // make them stop and start again, and would drop the state that it holds, such as whether the
  // information is open.
  return useMemo(
    () =>
      new MediaGestures({
        canStep: by => bloc.canStep(by),
        // Renders synchronously, so that the new page can be positioned before the next paint.
        step: by => flushSync(() => bloc.step(by)),
        largestZoom: () => {
          // Reads the place when the gesture asks for it. A value from the render would be
          // outdated here, since the memo doesn't depend on the place.
          const { items, index } = bloc.place.value
          const item = items[index]
          // The placeholder page for items that are still loading can't be zoomed. Otherwise, a swipe would move the
          // zoomed page instead of going back to the previous item.
          if (!item) return 1
          return isVideo(item) ? largestVideoZoom : maxZoomScale(item)
        },
      }),
    [bloc],
  )
}

/**
 * Adapts the gestures to the size of the view. In landscape orientation, the user can't pull up the item's details,
 * since there is no room for them.
 */
function useLayout(gestures: MediaGestures) {
  const surface = useRef<HTMLDivElement>(null)
  const hasBanner = useObservableValue(useDependency(SpecialModeUseCase).mode) !== 'none'
  // A first guess from the window, since the element doesn't exist before the first render. The
  // layout effect below corrects it before the browser paints.
  const [isPortrait, setIsPortrait] = useState(() => innerWidth <= innerHeight)
  useLayoutEffect(() => {
    const view = surface.current
    if (!view) return
    const layOut = () => {
      const { clientWidth: width, clientHeight: height } = view
      // A square view counts as portrait.
      const isUpright = width <= height
      setIsPortrait(isUpright)
      // The banner counts only in portrait orientation, because the top bar leaves it out
      // otherwise: 116 pixels with a banner, 56 without. It uses `isUpright`, as the state
      // `isPortrait` changes only with the next render.
      gestures.layOut({ width, height }, barHeight + (hasBanner && isUpright ? bannerHeight : 0), isUpright)
    }
    // Measures at once, because the observer's first report comes only after this effect has
    // finished.
    layOut()
    const observer = new ResizeObserver(layOut)
    observer.observe(view)
    const stopWatching = gestures.watch(view)
    return () => {
      observer.disconnect()
      stopWatching()
    }
  }, [gestures, hasBanner])
  return { surface, isPortrait }
}

function useKeys(gestures: MediaGestures): void {
  const router = useRouter()
  useEffect(() => {
    const press = ({ key, target }: KeyboardEvent) => {
      // Escape goes back one level at a time: it closes the open panel first, and only the next
      // press leaves the page. The value is read at the key press, so the listener needn't be
      // replaced when the panel opens.
      if (key === 'Escape' && gestures.isInformationOpen.value) gestures.closeInformation()
      else if (key === 'Escape') void router.maybePop()
      // Ignore the arrow keys while a slider has the focus, since they move the slider.
      else if (target instanceof HTMLInputElement) return
      else if (key === 'ArrowLeft') gestures.turn(-1)
      else if (key === 'ArrowRight') gestures.turn(1)
    }
    addEventListener('keydown', press)
    return () => removeEventListener('keydown', press)
  }, [gestures, router])
}

function useEvents(bloc: MediaDetailsBloc, close: () => void): void {
  const gallery = useDependency(GalleryBloc)
  const feedback = useDependency(Feedback)
  useEffect(() => {
    const eventSubscription = bloc.events.subscribe(event => {
      // An event other than `noMore` is reported as a missing item. After `noMore` the page stays
      // open, and after `vanished` it closes.
      feedback.showMessage(event === 'noMore' ? texts.galleryEmpty : galleryErrorTexts.itemMissing, { type: 'error' })
      if (event === 'vanished') close()
    })
    // Close the page when the gallery is empty. The total may be outdated, so the list has to be empty, too.
    const emptySubscription = combineLatest([gallery.total, gallery.imageLists]).subscribe(() => {
      // Reads the current values of both, whichever has changed. While the list has no data, its
      // length is undefined rather than 0, so the page doesn't close before the list has loaded.
      if (gallery.total.value === 0 && gallery.imageLists.value.data?.items.length === 0) close()
    })
    // This also runs when a dependency changes, not just when the page closes. `close` therefore
    // needs a stable identity, or a render would end the full screen mode.
    return () => {
      eventSubscription.unsubscribe()
      emptySubscription.unsubscribe()
      leaveFullScreen()
    }
  }, [bloc, gallery, feedback, close])
}

function TopBar({ hasTools, children }: { hasTools: boolean; children: ReactNode }) {
  const gatekeeper = useDependency(Gatekeeper)
  // The flags only trigger the check. The answer comes from the gatekeeper, which is asked again
  // when they change.
  const hasRecognition = useObservableValue(gatekeeper.flags, () => gatekeeper.isRegionFeatureOn('animal_recognition'))
  const hasBoxes = useObservableValue(useDependency(MediaDetailsBloc).place, mayHaveBoxes)
  return (
    <div className={styles.top}>
      <AppBar title={<Position />}>
        {hasBoxes && hasRecognition && <BoxesButton />}
        {hasTools && <MediaActionButtons place="bar" />}
      </AppBar>
      {/* In landscape orientation, the banner would cover the animals. */}
      {!hasTools && <ModeBanner />}
      {children}
    </div>
  )
}

const mayHaveBoxes = (place: GalleryItemsAndCurrentIndex): boolean => {
  const item = currentItem(place)
  // While the current item is still loading, there is no button for the boxes.
  return item !== undefined && canMediaHaveRecognizedAnimals(item)
}

function Position() {
  const gallery = useDependency(GalleryBloc)
  const total = useObservableValue(gallery.total)
  const { items, index } = useObservableValue(useDependency(MediaDetailsBloc).place)
  const item = items[index]
  if (!item) return null
  // A single item has no position, but screen readers need a title.
  if (gallery.isSingleItem) return <span className={screenReader.only}>{getMediaKindName(item)}</span>
  // The index starts at 0, the shown position at 1. Index 2 of 25 items becomes “3 of 25”, or just
  // “3” until the total is known.
  const position = addThousandsSeparators(index + 1)
  return total === undefined ? position : texts.title(position, addThousandsSeparators(total))
}

function BoxesButton() {
  const analytics = useDependency(AnalyticsUseCase)
  const [isOn, setIsOn] = useStoredPreference(animalRecognitionBoxesPreference)
  const toggle = () => {
    // Names the change that this tap makes, so it depends on the state before `setIsOn`. `Pages`
    // reads the same preference and passes it on to the items.
    const action = isOn ? 'Disable Animal Recognition' : 'Enable Animal Recognition'
    analytics.track('Gallery Media Detail - Animal Recognition', { Action: action })
    setIsOn(!isOn)
  }
  return (
    <AppBarButton
      icon={PawPrint}
      label={isOn ? texts.tagsHide : texts.tagsShow}
      onTap={toggle}
      testId="mediaDetails_tags"
    />
  )
}

/**
 * Moves the focus into the information panel when it opens, since the panel covers the button that has opened it.
 * Returns the focus when the panel closes.
 */
function useFocusWithin(panel: RefObject<HTMLElement | null>, isRevealed: boolean): void {
  const opener = useRef<Element>(null)
  // Has to be a layout effect: these run before the effect below moves the focus. Otherwise, the
  // panel itself would be remembered as the opener.
  useLayoutEffect(() => {
    if (isRevealed) opener.current = document.activeElement
  }, [isRevealed])
  useEffect(() => {
    if (!isRevealed) return
    // The gestures position the panel, so the browser must not scroll it into view on its own.
    panel.current?.focus({ preventScroll: true })
    // Runs when the panel closes, and also if the page is left while it is open.
    return () => {
      if (opener.current instanceof HTMLElement) opener.current.focus({ preventScroll: true })
    }
  }, [panel, isRevealed])
}

function Information({ gestures }: { gestures: MediaGestures }) {
  const bloc = useDependency(MediaDetailsBloc)
  const analytics = useDependency(AnalyticsUseCase)
  const isRevealed = useObservableValue(gestures.isInformationOpen)
  const { status } = useServerData(bloc.details)
  // Render the information after the image, since few users read it while swiping.
  const item = useDeferredValue(useObservableValue(bloc.place, currentItem))
  // While the panel is open, going back closes it instead of the page.
  useBackHandler(isRevealed, gestures.closeInformation)
  const sheet = useRef<HTMLElement>(null)
  useFocusWithin(sheet, isRevealed)
  // Both the local ref for the focus and the gestures need this element. With a new function on
  // each render, React would detach and attach the element every time.
  const attachSheet = useCallback(
    (element: HTMLElement | null) => {
      sheet.current = element
      gestures.refs.sheet(element)
    },
    [gestures],
  )

  // Another item has a text of another height, so the panel is fitted again before the browser
  // paints. This follows the deferred item, whose text is in the document by then.
  useLayoutEffect(() => {
    if (item) gestures.fitInformation()
  }, [item, gestures])
  // The details are loaded when the panel opens, which spares the request for items that the user
  // just swipes past.
  useEffect(() => {
    if (!isRevealed) return
    void bloc.details.load()
    // Taken from the bloc instead of the deferred `item`, which may lag behind. As `item` is no
    // dependency, another item doesn't count as another opening.
    const tags = currentItem(bloc.place.value)?.imageTags ?? []
    // Several animals of one kind repeat a tag, so the set reduces Deer, Deer, Fox to two names.
    analytics.track('Gallery Media Detail_more', { 'Tags Available': [...new Set(tags.map(({ name }) => name))] })
  }, [isRevealed, bloc, analytics])

  // Has to stay below the hooks, since React needs them to run in the same order on each render.
  if (!item) return null
  // The closed panel stays in the document, but `inert` keeps the focus and screen readers out of
  // it. The tab index of -1 allows `useFocusWithin` to focus the section. A failed request ends
  // the loading state, too, so the panel doesn't wait forever.
  return (
    <section
      className={styles.sheet}
      ref={attachSheet}
      tabIndex={-1}
      aria-label={texts.information}
      inert={!isRevealed}
    >
      <div ref={gestures.refs.text}>
        <MediaInformationPanel item={item} isLoading={!hasLoadedMediaDetails(item) && status !== 'failed'} />
      </div>
    </section>
  )
}
