import { type ReactNode, Suspense } from 'react'
import type {
  DeviceCardExtraSection,
  DeviceCardNextStepButton,
} from '../../../domain/home/device_card_button_or_notice'
import { ErrorBoundary } from '../../../kernel/error_boundary'
import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import styles from './device_card_buttons_and_notices_widget.module.css'

interface DeviceCardSectionWidgetProps {
  readonly addition: DeviceCardExtraSection
  readonly camera: AppCameraModel
}

export function DeviceCardSectionWidget({ addition, camera }: DeviceCardSectionWidgetProps) {
  return (
    <div className={styles.strip} data-place={addition.place} style={{ height: `${addition.heightRem}rem` }}>
      <Guarded name={addition.key}>
        <addition.Content camera={camera} />
      </Guarded>
    </div>
  )
}

export function DeviceCardButtonWidget({
  addition,
  camera,
}: {
  readonly addition: DeviceCardNextStepButton
  readonly camera: AppCameraModel
}) {
  return (
    <div className={styles.button}>
      <Guarded name={addition.key}>
        <addition.Content camera={camera} />
      </Guarded>
    </div>
  )
}

/** Shows nothing if a button or notice fails or is still loading, so that the rest of the card stays visible. */
function Guarded({ name, children }: { readonly name: string; readonly children: ReactNode }) {
  return (
    <ErrorBoundary where={`button or notice “${name}” on a device card`} failed={() => null}>
      <Suspense>{children}</Suspense>
    </ErrorBoundary>
  )
}
