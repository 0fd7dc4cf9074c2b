import { type ReactNode, Suspense } from 'react'
import type { ButtonPart, StripPart } from '../../../domain/home/card_part'
import { Boundary } from '../../../kernel/boundary'
import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import type { ShownParts } from './card_parts_bloc'
import styles from './card_parts_widget.module.css'

const buttonPx = 48
const aroundButtonPx = 20

/** What features add to the height of a card, as the list reckons it before the card is drawn. */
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

/** One that breaks, or whose code is still on its way, leaves its place empty: the device itself stays in sight. */
function Guarded({ name, children }: { readonly name: string; readonly children: ReactNode }) {
  return (
    <Boundary where={`part “${name}” of a card`} failed={() => null}>
      <Suspense>{children}</Suspense>
    </Boundary>
  )
}
