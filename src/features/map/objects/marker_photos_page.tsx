import { useLayoutEffect, useRef, useState } from 'react'
import type { PageProps } from '../../../kernel/route'
import { MockableImageWidget } from '../../../media/mockable_image_widget'
import type { RequestPriority } from '../../../media/request_priority'
import { toFullImageUrl } from '../../../utils/full_image_url'
import { PageFrame } from '../../../widgets/frames/page_frame'
import { ZoomablePicture } from '../../../widgets/touch/zoomable_picture'
import styles from './marker_photos_page.module.css'
import type { MarkersGalleryPageArgs } from './marker_photos_route'
import { mapObjectTexts as texts } from './objects_texts'

const priority: RequestPriority = { group: 'mediaDetails', order: 0 }

export default function MarkerPhotosPage({ argument: { images, index } }: PageProps<MarkersGalleryPageArgs>) {
  const row = useRef<HTMLDivElement>(null)
  const [shown, setShown] = useState(index)
  useLayoutEffect(() => {
    if (row.current) row.current.scrollLeft = index * row.current.clientWidth
  }, [index])
  return (
    <PageFrame title={texts.photoOf(shown + 1, images.length)} content="fills">
      <section
        ref={row}
        className={styles.row}
        // biome-ignore lint/a11y/noNoninteractiveTabindex: the browser scrolls the photos with arrow keys
        tabIndex={0}
        aria-label={texts.photos(images.length)}
        onScroll={({ currentTarget: { scrollLeft, clientWidth } }) => setShown(Math.round(scrollLeft / clientWidth))}
      >
        {images.map(({ imageId, imagePreSignedURL = '' }, at) => (
          <ZoomablePicture key={imageId} className={styles.photo}>
            <MockableImageWidget
              source={toFullImageUrl(imagePreSignedURL)}
              alt={texts.photoOf(at + 1, images.length)}
              fit="contain"
              priority={priority}
            />
          </ZoomablePicture>
        ))}
      </section>
    </PageFrame>
  )
}
