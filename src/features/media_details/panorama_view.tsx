import { useEffect, useMemo } from 'react'
import { skip } from 'rxjs'
import { useDependency, useRouter } from '../../kernel/page_context'
import { useObservableValue } from '../../kernel/state'
import { getTestIdAttributes } from '../../kernel/test_attributes'
import type { GalleryItemModel } from '../../models/gallery/gallery_item_model'
import text from '../../theme/text.module.css'
import { Degrees180, Degrees360 } from '../../widgets/icons/assets/gallery'
import { Icon } from '../../widgets/icons/icon'
import { useDisplayedNightPhotoVersion } from './media_action_buttons'
import { fullScreenPanoramaRoute } from './media_details_routes'
import { MediaImage } from './media_image'
import styles from './panorama.module.css'
import { PanoramaScroller } from './panorama_scroller'
import { panoramaTexts as texts } from './panorama_texts'
import { PanoramaViewingDirectionState } from './panorama_viewing_direction_state'
import { RecognitionBoxes } from './recognition_boxes'
import { usePanoramaPartPlaceholder } from './use_panorama_part_placeholder'

interface PanoramaViewProps {
  readonly item: GalleryItemModel
  readonly scroller: PanoramaScroller
  /** Whether the user is looking at this panorama. Before that, the panorama only loads small images. */
  readonly isCurrent: boolean
  readonly hasBoxes: boolean
  readonly onSize: (width: number, height: number) => void
  readonly onExpired: () => void
}

/**
 * Returns the object that scrolls the panorama `item`. `isCurrent` is true for the panorama that the user sees. The
 * panoramas next to it turn with it, so that they show the same direction after a swipe.
 */
export function usePanoramaScroller(item: GalleryItemModel, isCurrent: boolean): PanoramaScroller {
  const viewingDirection = useDependency(PanoramaViewingDirectionState)
  const count = item.imageUrls.length
  // biome-ignore lint/correctness/useExhaustiveDependencies: other changes of the item don't reset the position
  const scroller = useMemo(
    () => new PanoramaScroller(count, viewingDirection.partOf(item)),
    [item.imageGuid, count, viewingDirection],
  )
  useEffect(() => {
    const subscription = isCurrent
      ? scroller.settled.pipe(skip(1)).subscribe(part => viewingDirection.look(item, part))
      : viewingDirection.zone.subscribe(() => scroller.moveTo(viewingDirection.partOf(item)))
    return () => subscription.unsubscribe()
  }, [scroller, viewingDirection, item, isCurrent])
  return scroller
}

/** Shows one part of a panorama at a time. The user turns the panorama with the strip below it. */
export function PanoramaView({ item, scroller, isCurrent, hasBoxes, onSize, onExpired }: PanoramaViewProps) {
  const settled = useObservableValue(scroller.settled)
  const version = useDisplayedNightPhotoVersion(item)
  const missingPart = usePanoramaPartPlaceholder(item)
  return (
    <div className={styles.window}>
      <div className={styles.track} ref={scroller.refs.track}>
        {item.imageUrls.map((url, part) => {
          const isSeen = Math.abs(part - settled) < 1
          // While the user is looking at another photo, they can't turn this panorama. So only its visible part is
          // rendered.
          if (!isCurrent && !isSeen) return null
          return (
            // biome-ignore lint/suspicious/noArrayIndexKey: parts are identified by their position
            <div key={part} className={styles.part} style={{ '--part': part }}>
              <MediaImage
                {...{ item, part, version, onExpired }}
                isCurrent={isCurrent && isSeen}
                onSize={isSeen ? onSize : undefined}
                missing={url === '' ? missingPart : undefined}
              />
              {isCurrent && hasBoxes && isSeen && <RecognitionBoxes item={item} part={part} />}
            </div>
          )
        })}
      </div>
    </div>
  )
}

/** Button that opens the whole panorama on a page of its own. Shown in landscape orientation. */
export function PanoramaButton({ item }: { readonly item: GalleryItemModel }) {
  const router = useRouter()
  const version = useDisplayedNightPhotoVersion(item)
  return (
    <button
      type="button"
      className={`${styles.open} ${text.labelLarge}`}
      onClick={() => void router.push(fullScreenPanoramaRoute, { item, version })}
      {...getTestIdAttributes('mediaDetails_panorama_open')}
    >
      <Icon of={item.type === 'panoramic180' ? Degrees180 : Degrees360} />
      {texts.lookAround}
    </button>
  )
}
