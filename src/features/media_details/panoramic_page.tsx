import { X } from 'lucide-react'
import { type KeyboardEvent, useCallback, useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react'
import { GalleryBloc } from '../../domain/gallery/gallery_bloc'
import { commonTexts } from '../../kernel/common_texts'
import { Feedback } from '../../kernel/feedback'
import { useDependency } from '../../kernel/page_context'
import type { PageProps } from '../../kernel/route'
import { useObservableValue } from '../../kernel/state'
import { getTestIdAttributes } from '../../kernel/test_attributes'
import { maxZoomScale } from '../../models/gallery/media_kind_and_quality'
import { segmentOffsetForZone } from '../../models/gallery/panorama_parts_and_directions'
import screenReader from '../../theme/screen_reader_only.module.css'
import { IconButton } from '../../widgets/touch/button'
import { watchGestures } from '../../widgets/touch/gestures'
import { lockLandscapeOrientation } from './full_screen'
import type { PanoramicPageArgs } from './media_details_routes'
import { MediaImage } from './media_image'
import { PanoramaGestures } from './panorama_gestures'
import { panoramaTexts as texts } from './panorama_texts'
import styles from './panoramic_page.module.css'
import { usePanoramaPartPlaceholder } from './use_panorama_part_placeholder'

/** A panorama in full screen, with its parts side by side. A 360° panorama is endless in both directions. */
export default function PanoramicPage({ argument, close }: PageProps<PanoramicPageArgs>) {
  const gallery = useDependency(GalleryBloc)
  const feedback = useDependency(Feedback)
  const { imageGuid } = argument.item
  // Prefer the item from the gallery's list, which is newer than the one in the page's argument.
  const item =
    useObservableValue(gallery.imageLists, ({ data }) => data?.items.find(each => each.imageGuid === imageGuid)) ??
    argument.item
  const [attempt, setAttempt] = useState(0)
  const count = item.imageUrls.length
  const kind = argument.item.type === 'panoramic180' ? 'panoramic180' : 'panoramic360'
  const { surface, strip, copies, turn } = useSurface(argument)

  useEffect(lockLandscapeOrientation, [])
  // The panorama needs the focus to receive the arrow keys.
  useEffect(() => surface.current?.focus({ preventScroll: true }), [surface])
  useEffect(() => feedback.showMessage(texts.tip[kind], { staticText: true }), [feedback, kind])
  const missingPart = usePanoramaPartPlaceholder(item)
  const press = ({ key }: KeyboardEvent) => {
    if (key === 'ArrowLeft') turn(-0.5)
    if (key === 'ArrowRight') turn(0.5)
  }

  return (
    <main className={styles.page} data-black>
      <h1 className={screenReader.only}>{texts.lookAround}</h1>
      <div
        ref={surface}
        className={styles.view}
        role="application"
        // biome-ignore lint/a11y/noNoninteractiveTabindex: the arrow keys turn the panorama
        tabIndex={0}
        aria-label={texts.lookAround}
        onKeyDown={press}
        {...getTestIdAttributes('panoramic_page', { value: item.imageGuid })}
      >
        <div ref={strip} className={styles.strip}>
          {Array.from({ length: copies * count }, (_, place) => {
            const part = place % count
            return (
              // biome-ignore lint/suspicious/noArrayIndexKey: parts are identified by their position
              <div key={place} className={styles.part}>
                <MediaImage
                  key={attempt}
                  {...{ item, part, version: argument.version }}
                  group="panoramicPage"
                  isCurrent
                  onExpired={() => void gallery.renewAddresses(item)}
                  onTryAgain={() => setAttempt(attempt + 1)}
                  missing={item.imageUrls[part] === '' ? missingPart : undefined}
                />
              </div>
            )
          })}
        </div>
        <div className={styles.bar}>
          <IconButton icon={X} aria-label={commonTexts.actionClose} onClick={() => close()} />
        </div>
      </div>
    </main>
  )
}

function useSurface({ item }: PanoramicPageArgs) {
  const view = useRef<HTMLDivElement>(null)
  const strip = useRef<HTMLDivElement>(null)
  const [copies, setCopies] = useState(1)
  // A 360° panorama starts with the direction in which the camera has detected motion, a 180° panorama in the middle.
  const panorama = useMemo(() => {
    const isEndless = item.type === 'panoramic360'
    const start = isEndless ? segmentOffsetForZone(item) : 1
    return new PanoramaGestures(item.imageUrls.length, isEndless, start, maxZoomScale(item))
  }, [item])
  useLayoutEffect(() => {
    const element = view.current
    if (!element) return
    const layOut = () => setCopies(panorama.layOut({ width: element.clientWidth, height: element.clientHeight }))
    layOut()
    const observer = new ResizeObserver(layOut)
    observer.observe(element)
    const stopWatching = watchGestures(element, panorama)
    return () => {
      observer.disconnect()
      stopWatching()
    }
  }, [panorama])
  const turn = useCallback((by: number) => panorama.turn(by), [panorama])
  // Move the images of the panorama to their places as soon as they are rendered.
  // biome-ignore lint/correctness/useExhaustiveDependencies: runs again when the number of copies changes
  useLayoutEffect(() => panorama.attach(strip.current), [panorama, copies])
  return { surface: view, strip, copies, turn }
}
