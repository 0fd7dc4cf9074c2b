import { useState } from 'react'
import { getTestIdAttributes } from '../../kernel/test_attributes'
import { useNetworkImage } from '../../media/use_network_image'
import type { GalleryItemModel, TagBoxModel } from '../../models/gallery/gallery_item_model'
import { isPanorama, zoneOfSegment } from '../../models/gallery/panorama_parts_and_directions'
import { getTagLabelAndColors, recognitionBoxes } from '../../models/gallery/recognized_animals_and_boxes'
import text from '../../theme/text.module.css'
import { toFullImageUrl } from '../../utils/full_image_url'
import type { SizeInPixels } from '../../widgets/touch/zoom'
import styles from './media_pager_item.module.css'

/** Whether the server looks for animals in this item. It only does so in photos and panoramas. */
export const canMediaHaveRecognizedAnimals = (item: GalleryItemModel): boolean =>
  item.type === 'cameraPhoto' || isPanorama(item)

const clamp = (value = 0, max: number) => Math.min(Math.max(0, value), max)

/** Returns the visible part of the box, since boxes can reach beyond the photo. Undefined if nothing is visible. */
function frameOf({ coordinates: [left, top, right, bottom], tag }: TagBoxModel, { width, height }: SizeInPixels) {
  const frame = {
    left: clamp(left, width),
    top: clamp(top, height),
    right: clamp(right, width),
    bottom: clamp(bottom, height),
    tag,
  }
  return frame.left < frame.right && frame.top < frame.bottom ? frame : undefined
}

const percentOf = (part: number, whole: number) => `${(part / whole) * 100}%`

/**
 * Frames around the animals that the server has recognized, with their names. The coordinates are pixels of the
 * original image, but the screen may show a version with another resolution. So the original is loaded to find out its
 * size.
 */
export function RecognitionBoxes({ item, part = 0 }: { item: GalleryItemModel; part?: number }) {
  const url = toFullImageUrl(item.imageUrls[part] ?? '')
  const original = useNetworkImage(url, { group: 'mediaDetails', order: -1 })
  const [size, setSize] = useState<SizeInPixels>()
  const zone = isPanorama(item) ? zoneOfSegment(item, part) : undefined
  const boxes = recognitionBoxes(item).filter(({ imageZone }) => zone === undefined || imageZone === zone)
  if (boxes.length === 0 || original.status !== 'shown') return null
  const frames = size ? boxes.flatMap(box => frameOf(box, size) ?? []) : []
  return (
    <>
      <img
        className={styles.measure}
        src={original.url}
        alt=""
        onLoad={({ currentTarget: { naturalWidth, naturalHeight } }) =>
          setSize({ width: naturalWidth, height: naturalHeight })
        }
      />
      {size && (
        <svg
          className={styles.boxes}
          viewBox={`0 0 ${size.width} ${size.height}`}
          preserveAspectRatio="none"
          aria-hidden="true"
        >
          {frames.map(({ left, top, right, bottom, tag }) => (
            <rect
              key={`${tag?.name} ${left} ${top} ${right} ${bottom}`}
              x={left}
              y={top}
              width={right - left}
              height={bottom - top}
              rx={size.width / 100}
              fill="none"
              stroke={getTagLabelAndColors(tag?.name).color}
              strokeWidth={3}
              vectorEffect="non-scaling-stroke"
              {...getTestIdAttributes('mediaDetails_box', { value: tag?.name ?? '' })}
            />
          ))}
        </svg>
      )}
      {size &&
        frames.map(({ left, top, bottom, tag }) => {
          const { label, color, textColor } = getTagLabelAndColors(tag?.name)
          // The name is above the frame, or below it if there is no room. It must not cover the animal.
          const place =
            top > size.height / 8
              ? { bottom: percentOf(size.height - top, size.height) }
              : { top: percentOf(bottom, size.height) }
          return (
            label && (
              <span
                key={`${label} ${left} ${top}`}
                className={`${styles.animal} ${text.labelMedium}`}
                style={{ left: percentOf(left, size.width), ...place, background: color, color: textColor }}
              >
                {label}
              </span>
            )
          )
        })}
    </>
  )
}
