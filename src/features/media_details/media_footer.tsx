/*
 * Renders the portrait footer: a row with the button for the information and the requests to the
 * camera, and the toolbar below it. What the gestures report hides the row, and what the footer
 * measures goes back to them, so that they know the height of the toolbar. The item comes from the
 * bloc's place and may lag behind the image for a moment.
 */
import { ChevronUp } from 'lucide-react'
import { useDeferredValue, useLayoutEffect, useRef } from 'react'
import { useDependency } from '../../kernel/page_context'
import { useObservableValue } from '../../kernel/state'
import { getTestIdAttributes } from '../../kernel/test_attributes'
import type { GalleryItemModel } from '../../models/gallery/gallery_item_model'
import screenReader from '../../theme/screen_reader_only.module.css'
import text from '../../theme/text.module.css'
import { parseCameraLocal } from '../../utils/camera_time'
import { formatCaptureDateTime } from '../../utils/date_formats'
import { makeSpacesNonBreaking } from '../../utils/text'
import { Icon } from '../../widgets/icons/icon'
import { BuckScoreButton } from './buck_score/buck_score_button'
import { HighQualityMediaRequestStatusView } from './high_quality_media_request_status_view'
import { MediaActionButtons } from './media_action_buttons'
import { currentItem, MediaDetailsBloc } from './media_details_bloc'
import { mediaDetailsTexts as texts } from './media_details_texts'
import styles from './media_footer.module.css'
import type { MediaGestures } from './media_gestures'
import { PanoramaCaptureRequestMenu } from './panorama_capture_request_menu'

/**
 * The bottom of the page in portrait orientation: the button for the information, requests to the camera, and the
 * toolbar.
 */
export function MediaFooter({ gestures }: { readonly gestures: MediaGestures }) {
  const isZoomed = useObservableValue(gestures.isZoomed)
  const isRevealed = useObservableValue(gestures.isInformationOpen)
  // Render the footer after the image, which matters more while swiping.
  const item = useDeferredValue(useObservableValue(useDependency(MediaDetailsBloc).place, currentItem))
  const foot = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => {
    const { current } = foot
    // Relies on `MediaActionButtons` being the last child and rendering an HTML element.
    // Otherwise, nothing is measured.
    const bar = current?.lastElementChild
    if (!current || !(bar instanceof HTMLElement)) return
    // The two heights have different readers: the gestures get the toolbar alone, the styles the
    // whole footer. With a row of 70 pixels above a toolbar of 56, these are 56 and 126px.
    const observer = new ResizeObserver(() => {
      gestures.setBottomBar(bar.offsetHeight)
      // Makes the footer's height available to the styles of elements that have to stay above it.
      current.parentElement?.style.setProperty('--foot', `${current.offsetHeight}px`)
    })
    // The footer's height changes with the row, even if the toolbar keeps its own, so one observer
    // watches both.
    observer.observe(current)
    observer.observe(bar)
    return () => {
      observer.disconnect()
      // In landscape orientation, the footer is unmounted, and the gestures must not count its
      // toolbar any longer.
      gestures.setBottomBar(0)
    }
  }, [gestures])

  // The row is in the way of a zoomed image and of the open panel. It is hidden rather than
  // removed, so the measured footer keeps its elements.
  const isAside = isZoomed || isRevealed
  return (
    <div ref={foot} className={styles.foot}>
      {item && (
        <div className={styles.offers} data-hidden={isAside} inert={isAside}>
          <button
            type="button"
            className={`${styles.more} ${text.labelLarge}`}
            data-pulls
            onClick={gestures.openInformation}
            {...getTestIdAttributes('mediaDetails_more')}
          >
            <Icon of={ChevronUp} size={20} />
            <DeviceAndTime item={item} />
          </button>
          <div className={styles.actions}>
            <HighQualityMediaRequestStatusView item={item} />
            <BuckScoreButton item={item} />
            <PanoramaCaptureRequestMenu item={item} />
          </div>
        </div>
      )}
      <MediaActionButtons place="foot" />
    </div>
  )
}

/** The label of the button: the camera’s name and the time of the photo. Screen readers read first what a tap does. */
function DeviceAndTime({ item }: { readonly item: GalleryItemModel }) {
  // A time that can't be parsed leaves `time` without a value, and the label then consists of the
  // name alone.
  const takenAt = parseCameraLocal(item.createdDateTime)
  // Non-breaking spaces keep the date and time together, so a narrow button wraps between the name
  // and the time.
  const time = takenAt && makeSpacesNonBreaking(formatCaptureDateTime(takenAt))
  // `item.deviceName` steps in only if the device or its name is missing. An empty name isn't
  // replaced, but the filter drops it, so no stray space remains.
  const label = [item.device?.name ?? item.deviceName, time].filter(Boolean).join(' ')
  // With neither a name nor a time, the button still needs a visible label.
  if (!label) return texts.moreDetails
  return (
    <span>
      <span className={screenReader.only}>{texts.moreDetails}: </span>
      {label}
    </span>
  )
}
