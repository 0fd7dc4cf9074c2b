import type { ReactNode } from 'react'
import { useFlag } from '../../diagnostics/use_flag'
import { useChoice } from '../../storage/choices'
import { galleryMode } from '../../storage/view_choices'
import { AnimatedImageWidget } from '../../widgets/states/animated_image_widget'
import { rounds, useTurns } from '../../widgets/states/use_turns'
import styles from './panorama_picture.module.css'
import { placeInStrip } from './panorama_strip'

interface PanoramaPictureProps {
  readonly count: number
  /** The first is the part that set off the camera. */
  readonly image: (index: number) => ReactNode
}

/** A panorama in the grid. Its parts come into sight in the way that the user has chosen. */
export function PanoramaPicture({ count, image }: PanoramaPictureProps) {
  const [mode] = useChoice(galleryMode)
  const isChosen = useFlag('gallery360Animation')
  if (!isChosen || mode === 'instant') return <AnimatedImageWidget count={count} image={image} />
  return mode === 'triggeredzone' ? image(0) : <Strip count={count} image={image} mode={mode} />
}

/** The parts pass by side by side: without a stop, or with a rest at each. */
function Strip({ count, image, mode }: PanoramaPictureProps & { readonly mode: 'panoramic' | 'smooth' }) {
  const step = Math.floor(useTurns(count, 2 * rounds * count) / 2)
  // While one comes in, the two before it may still be in sight.
  const length = count < 4 ? 2 * count : count
  return (
    <div className={styles.strip} data-mode={mode} style={{ translate: `${-step * 100}%` }}>
      {Array.from({ length: Math.min(length, step + 2) }, (_, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a part is known by its place
        <div key={index} style={{ left: `${placeInStrip(index, step, length) * 100}%` }}>
          {image(index % count)}
        </div>
      ))}
    </div>
  )
}
