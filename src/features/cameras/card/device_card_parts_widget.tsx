import { type ReactNode, Suspense } from 'react'
import type { DeviceCardButton, DeviceCardStrip } from '../../../domain/home/device_card_part'
import { ErrorBoundary } from '../../../kernel/error_boundary'
import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import type { VisibleDeviceCardParts } from './device_card_parts_bloc'
import styles from './device_card_parts_widget.module.css'

const buttonPx = 48
const aroundButtonPx = 20

/** The height that features add to a card, calculated before it's rendered. */
export function getDeviceCardPartsHeightPx(
  { above, below, button }: VisibleDeviceCardParts,
  textScale: number,
  widthPx: number,
): number {
  const strips = [...above, ...below].reduce((sum, { heightPx }) => sum + heightPx(textScale, widthPx), 0)
  return strips + (button ? buttonPx * textScale + aroundButtonPx : 0)
}

interface StripProps {
  readonly part: DeviceCardStrip
  readonly camera: AppCameraModel
  readonly textScale: number
  readonly widthPx: number
}

export function DeviceCardStripWidget({ part, camera, textScale, widthPx }: StripProps) {
  return (
    <div className={styles.strip} data-place={part.place} style={{ height: part.heightPx(textScale, widthPx) }}>
      <Guarded name={part.key}>
        <part.Content camera={camera} />
      </Guarded>
    </div>
  )
}

export function DeviceCardButtonWidget({
  part,
  camera,
}: {
  readonly part: DeviceCardButton
  readonly camera: AppCameraModel
}) {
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
    <ErrorBoundary where={`part “${name}” of a card`} failed={() => null}>
      <Suspense>{children}</Suspense>
    </ErrorBoundary>
  )
}
