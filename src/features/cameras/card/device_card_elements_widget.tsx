import { type ReactNode, Suspense } from 'react'
import type { DeviceCardButton, DeviceCardSection } from '../../../domain/home/device_card_element'
import { ErrorBoundary } from '../../../kernel/error_boundary'
import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import type { VisibleDeviceCardElements } from './device_card_elements_bloc'
import styles from './device_card_elements_widget.module.css'

const buttonPx = 48
const aroundButtonPx = 20

/**
 * Calculates how much height a device's card needs for the sections and the button that other features add to it. The
 * list of cameras needs this height before the card is rendered.
 */
export function getDeviceCardElementsHeightPx(
  { above, below, button }: VisibleDeviceCardElements,
  textScale: number,
  widthPx: number,
): number {
  const strips = [...above, ...below].reduce((sum, { heightPx }) => sum + heightPx(textScale, widthPx), 0)
  return strips + (button ? buttonPx * textScale + aroundButtonPx : 0)
}

interface StripProps {
  readonly element: DeviceCardSection
  readonly camera: AppCameraModel
  readonly textScale: number
  readonly widthPx: number
}

export function DeviceCardSectionWidget({ element, camera, textScale, widthPx }: StripProps) {
  return (
    <div className={styles.strip} data-place={element.place} style={{ height: element.heightPx(textScale, widthPx) }}>
      <Guarded name={element.key}>
        <element.Content camera={camera} />
      </Guarded>
    </div>
  )
}

export function DeviceCardButtonWidget({
  element,
  camera,
}: {
  readonly element: DeviceCardButton
  readonly camera: AppCameraModel
}) {
  return (
    <div className={styles.button}>
      <Guarded name={element.key}>
        <element.Content camera={camera} />
      </Guarded>
    </div>
  )
}

/** Shows nothing if an element fails or is still loading, so that the rest of the card stays visible. */
function Guarded({ name, children }: { readonly name: string; readonly children: ReactNode }) {
  return (
    <ErrorBoundary where={`element “${name}” of a card`} failed={() => null}>
      <Suspense>{children}</Suspense>
    </ErrorBoundary>
  )
}
