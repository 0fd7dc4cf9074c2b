import { type KeyboardEvent, useLayoutEffect, useRef } from 'react'
import { useObservableValue } from '../../kernel/state'
import { getTestIdAttributes } from '../../kernel/test_attributes'
import { useNetworkImage } from '../../media/use_network_image'
import { getColorizedPhotoUrl } from '../../models/gallery/colorization'
import type { GalleryItemModel } from '../../models/gallery/gallery_item_model'
import { zoneOfSegment } from '../../models/gallery/panorama_parts_and_directions'
import { ImageDirection } from '../../models/gallery/photo_compass_direction'
import { windDirectionValues } from '../../models/gallery/wind_direction'
import { compassDirectionTexts } from '../../models/gallery/wind_direction_texts'
import text from '../../theme/text.module.css'
import { toFullImageUrl } from '../../utils/full_image_url'
import { Target } from '../../widgets/icons/assets/media_details'
import { Icon } from '../../widgets/icons/icon'
import { listenToPointers } from '../../widgets/touch/gestures'
import { useDisplayedNightPhotoVersion } from './media_action_buttons'
import styles from './panorama.module.css'
import type { PanoramaScroller } from './panorama_scroller'
import { panoramaTexts as texts } from './panorama_texts'

interface PanoramaThumbnailStripProps {
  readonly item: GalleryItemModel
  readonly scroller: PanoramaScroller
  readonly isHidden: boolean
}

/** Height of the strip in pixels. The style sheet contains the same value, so change both. */
export const panoramaThumbnailStripHeight = 104

/**
 * Small images of all parts of a panorama, to show which part is visible. Labels show each part's compass direction,
 * and which of the camera's motion sensors covers it. Dragging on the strip turns the panorama above.
 */
export function PanoramaThumbnailStrip({ item, scroller, isHidden }: PanoramaThumbnailStripProps) {
  const surface = useRef<HTMLDivElement>(null)
  const parts = item.imageUrls.map((_, part) => part)
  const shown = useObservableValue(scroller.settled, Math.round)
  const count = parts.length
  useLayoutEffect(() => (surface.current ? watchStrip(surface.current, count, scroller) : undefined), [count, scroller])
  const press = (event: KeyboardEvent) => {
    const by = { ArrowLeft: -1, ArrowRight: 1 }[event.key]
    if (!by) return
    // Don't let the page handle the key, too: it would switch to the next or previous item.
    event.stopPropagation()
    scroller.glideTo(Math.round(scroller.position.value) + by)
  }
  return (
    <div
      ref={surface}
      className={`${styles.strip} ${text.labelMedium}`}
      style={{ '--parts': parts.length }}
      data-hidden={isHidden}
      role="slider"
      tabIndex={0}
      aria-label={texts.lookAround}
      aria-valuemin={1}
      aria-valuemax={parts.length}
      aria-valuenow={shown + 1}
      aria-valuetext={describePart(item, shown)}
      onKeyDown={press}
      {...getTestIdAttributes('mediaDetails_panorama_strip', { value: String(shown + 1) })}
    >
      <Labels scroller={scroller} labels={parts.map(part => compassTextOf(item.imageDirections[part])?.short ?? '')} />
      <div className={styles.parts}>
        {parts.map(part => (
          <Thumbnail key={part} item={item} part={part} />
        ))}
        <span ref={scroller.refs.frame} className={styles.frame} />
      </div>
      {item.pirZone !== undefined && (
        <Labels scroller={scroller} labels={parts.map(part => zoneOfSegment(item, part))} marked={item.pirZone} />
      )}
    </div>
  )
}

interface LabelsProps {
  readonly scroller: PanoramaScroller
  readonly labels: readonly (string | number)[]
  /** The zone of the motion sensor that triggered the camera. Its label gets an icon. */
  readonly marked?: number
}

/** Shows a label for each part of the panorama. The label of the visible part is highlighted. */
function Labels({ scroller, labels, marked }: LabelsProps) {
  const shown = useObservableValue(scroller.position, wholePart)
  return (
    <div className={styles.labels}>
      {labels.map((label, part) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: parts are identified by their position
        <span key={part} data-shown={part === shown}>
          {label === marked && <Icon of={Target} size={16} />}
          {label}
        </span>
      ))}
    </div>
  )
}

const tolerance = 0.05

/** Returns the part of the panorama that is in view. Undefined while the view is between two parts. */
function wholePart(position: number): number | undefined {
  const nearest = Math.round(position)
  return Math.abs(position - nearest) < tolerance ? nearest : undefined
}

/**
 * Returns the texts for a direction. `ImageDirection` and `windDirectionValues` contain the same directions in the
 * same order, clockwise from north. So the direction has the same index in both lists.
 */
function compassTextOf(direction: ImageDirection | undefined) {
  const point = direction && windDirectionValues[ImageDirection.members.indexOf(direction)]
  return point && compassDirectionTexts[point]
}

function describePart(item: GalleryItemModel, part: number): string {
  const direction = compassTextOf(item.imageDirections[part])?.long
  return [texts.zone(zoneOfSegment(item, part)), direction].filter(Boolean).join(', ')
}

function Thumbnail({ item, part }: { readonly item: GalleryItemModel; readonly part: number }) {
  const version = useDisplayedNightPhotoVersion(item)
  const url = getColorizedPhotoUrl(item, version, part) || item.thumbnailUrls?.[part] || (item.imageUrls[part] ?? '')
  const picture = useNetworkImage(toFullImageUrl(url), { group: 'mediaDetails', order: -part })
  return (
    <span className={styles.thumbnail} data-status={picture.status}>
      {picture.status === 'shown' && <img src={picture.url} alt="" draggable={false} onError={picture.onBroken} />}
    </span>
  )
}

const dragThresholdPx = 4

/**
 * Handles touches on the strip of thumbnails. A tap turns the panorama to the tapped part. A drag moves the frame
 * that marks the visible part.
 */
function watchStrip(surface: HTMLElement, count: number, scroller: PanoramaScroller): () => void {
  let drag: { readonly id: number; readonly from: number; readonly offset: number; isMoving: boolean } | undefined
  // Measured only at the start of a drag: measuring on each move would force a new layout every time.
  let firstThumbnail = { left: 0, width: 1 }
  const partAt = ({ clientX }: PointerEvent): number => (clientX - firstThumbnail.left) / firstThumbnail.width
  const onDown = (event: PointerEvent) => {
    if (drag || event.button !== 0) return
    surface.setPointerCapture(event.pointerId)
    firstThumbnail = surface.querySelector(`.${styles.thumbnail}`)?.getBoundingClientRect() ?? firstThumbnail
    // The frame marks the part of the panorama that is in view. A drag that starts on the frame moves it from its
    // current position. If the drag starts elsewhere, the frame first jumps to the finger.
    const offset = scroller.position.value - (partAt(event) - 0.5)
    drag = { id: event.pointerId, from: event.clientX, offset: Math.abs(offset) < 0.5 ? offset : 0, isMoving: false }
  }
  const onMove = (event: PointerEvent) => {
    if (drag?.id !== event.pointerId) return
    drag.isMoving ||= Math.abs(event.clientX - drag.from) > dragThresholdPx
    if (drag.isMoving) scroller.follow(partAt(event) - 0.5 + drag.offset)
  }
  const onUp = (event: PointerEvent) => {
    if (drag?.id !== event.pointerId) return
    if (drag.isMoving) scroller.settle()
    else if (event.type === 'pointerup') scroller.glideTo(Math.min(Math.floor(partAt(event)), count - 1))
    drag = undefined
  }
  return listenToPointers(surface, { onDown, onMove, onUp })
}
