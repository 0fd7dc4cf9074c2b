import { type ReactNode, Suspense } from 'react'
import type { ButtonPart, StripPart } from '../../../domain/home/card_part'
import { Boundary } from '../../../kernel/boundary'
import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import type { ShownParts } from './card_parts_bloc'
import styles from './card_parts_widget.module.css'

const buttonPx = 48
const aroundButtonPx = 20

/** The height that features add to a card, calculated before it's rendered. */
export function partsHeight({ above, below, button }: ShownParts, textScale: number, widthPx: number): number {
  const strips = [...above, ...below].reduce((sum, { heightPx }) => sum + heightPx(textScale, widthPx), 0)
  return strips + (button ? buttonPx * textScale + aroundButtonPx : 0)
}

interface StripProps {
  readonly part: StripPart
  readonly camera: AppCameraModel
  readonly textScale: number
  readonly widthPx: number
}

export function StripOfCard({ part, camera, textScale, widthPx }: StripProps) {
  return (
    <div className={styles.strip} data-place={part.place} style={{ height: part.heightPx(textScale, widthPx) }}>
      <Guarded name={part.key}>
        <part.Content camera={camera} />
      </Guarded>
    </div>
  )
}

export function ButtonOfCard({ part, camera }: { readonly part: ButtonPart; readonly camera: AppCameraModel }) {
  return (
    <div className={styles.button}>
      <Guarded name={part.key}>
        <part.Content camera={camera} />
      </Guarded>
    </div>
  )
}

/** Shows nothing if a part fails or is still loading, so that the rest of the card stays visible. */
function Guarded({ name, children }: { readonly name: string; readonly children: ReactNode }) {
  return (
    <Boundary where={`part “${name}” of a card`} failed={() => null}>
      <Suspense>{children}</Suspense>
    </Boundary>
  )
}
