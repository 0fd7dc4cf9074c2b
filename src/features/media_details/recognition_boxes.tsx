import { useState } from 'react'
import { useFlag } from '../../diagnostics/use_flag'
import { marked } from '../../kernel/labels'
import { usePicture } from '../../media/use_picture'
import { recognitionBoxes, tagLook } from '../../models/gallery/animal_tag'
import type { GalleryItemModel } from '../../models/gallery/gallery_item_model'
import { isPanoramic, zoneOfSegment } from '../../models/gallery/panorama'
import text from '../../theme/text.module.css'
import { toFullImageUrl } from '../../utils/full_image_url'
import type { Size } from '../../widgets/touch/zoom'
import styles from './media_page.module.css'

/** The cloud looks for animals on photos only. */
export const isSearched = (item: GalleryItemModel): boolean => item.type === 'cameraPhoto' || isPanoramic(item)

const share = (part: number, whole: number) => `${(part / whole) * 100}%`

/**
 * Frames around the animals that the cloud has found, and their names. It measured the plain picture, while a better version with more
 * pixels may be on the screen: so the plain one is asked for its size.
 */
export function RecognitionBoxes({ item, part = 0 }: { item: GalleryItemModel; part?: number }) {
  const hasShortUrls = useFlag('cloudFrontShortenURL')
  const url = toFullImageUrl(hasShortUrls, item.imageUrls[part] ?? '')
  const analysed = usePicture(url, { group: 'mediaDetails', order: -1 })
  const [size, setSize] = useState<Size>()
  const zone = isPanoramic(item) ? zoneOfSegment(item, part) : undefined
  const boxes = recognitionBoxes(item).filter(({ imageZone }) => zone === undefined || imageZone === zone)
  if (boxes.length === 0 || analysed.status !== 'shown') return null
  return (
    <>
      <img
        className={styles.measure}
        src={analysed.url}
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
          {boxes.map(({ coordinates: [left = 0, top = 0, right = 0, bottom = 0], tag }) => (
            <rect
              key={`${tag?.name} ${left} ${top} ${right} ${bottom}`}
              x={left}
              y={top}
              width={Math.max(0, right - left)}
              height={Math.max(0, bottom - top)}
              rx={size.width / 100}
              fill="none"
              stroke={tagLook(tag?.name).color}
              strokeWidth={3}
              vectorEffect="non-scaling-stroke"
              {...marked('mediaDetails_box', { value: tag?.name ?? '' })}
            />
          ))}
        </svg>
      )}
      {size &&
        boxes.map(({ coordinates: [left = 0, top = 0, , bottom = 0], tag }) => {
          const { label, color, textColor } = tagLook(tag?.name)
          // Above its frame, and where there is no room below it: it must not cover the animal.
          const place =
            top > size.height / 8
              ? { bottom: share(size.height - top, size.height) }
              : { top: share(bottom, size.height) }
          return (
            label && (
              <span
                key={`${label} ${left} ${top}`}
                className={`${styles.animal} ${text.labelMedium}`}
                style={{ left: share(left, size.width), ...place, background: color, color: textColor }}
              >
                {label}
              </span>
            )
          )
        })}
    </>
  )
}
