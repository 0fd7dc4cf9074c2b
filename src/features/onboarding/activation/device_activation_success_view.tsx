import { useEffect } from 'react'
import { getTestIdAttributes } from '../../../kernel/test_attributes'
import type { Model } from '../../../models/camera/product_model_and_device_type'
import centered from '../../../theme/centered_message.module.css'
import text from '../../../theme/text.module.css'
import { PageFrame } from '../../../widgets/frames/page_frame'
import { Button } from '../../../widgets/touch/button'
import { CameraSeriesIconWidget } from '../camera_series_icon_widget'
import { onboardingTexts } from '../onboarding_texts'

const texts = onboardingTexts.activation

interface DeviceActivationSuccessViewProps {
  readonly name: string
  readonly model: Model
  /** Whether to continue automatically after a short time. */
  readonly isBrief: boolean
  readonly onNext: () => void
}

const continueAfterMs = 2000

/** Confirms that the device is activated. */
export function DeviceActivationSuccessView({ name, model, isBrief, onNext }: DeviceActivationSuccessViewProps) {
  useEffect(() => {
    navigator.vibrate?.([30, 60, 30])
    if (!isBrief) return
    const timer = setTimeout(onNext, continueAfterMs)
    return () => clearTimeout(timer)
  }, [isBrief, onNext])
  return (
    <PageFrame
      title={texts.title}
      bottom={
        <Button look="filled" onClick={onNext} {...getTestIdAttributes('cameraRegisteredNext')}>
          {onboardingTexts.next}
        </Button>
      }
    >
      <div className={centered.message} role="status">
        <CameraSeriesIconWidget model={model} badge="success" />
        <h2 className={text.headlineSmall}>{texts.complete(name)}</h2>
        <p className={text.bodyMedium}>{texts.completeHint}</p>
      </div>
    </PageFrame>
  )
}
