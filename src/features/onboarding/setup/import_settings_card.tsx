import { SlidersHorizontal } from 'lucide-react'
import { useState } from 'react'
import { Feedback } from '../../../kernel/feedback'
import { useDependency, useOnPageOpen, useRouter } from '../../../kernel/page_context'
import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import { Button } from '../../../widgets/touch/button'
import { DeviceOnboardingAnalyticsUseCase } from '../onboarding_analytics'
import { cameraSettingsImportRoute } from '../onboarding_routes'
import { CameraSettingsImporter } from './camera_settings_importer'
import { DeviceSetupStepCard } from './device_setup_step_card'
import { settingsImportTexts as texts } from './settings_import_texts'

/** Offers to copy the settings of another camera, if there is one. */
export function ImportSettingsCard({ camera }: { readonly camera: AppCameraModel }) {
  const router = useRouter()
  const feedback = useDependency(Feedback)
  const analytics = useDependency(DeviceOnboardingAnalyticsUseCase)
  const settingsImport = useDependency(CameraSettingsImporter)
  const [state, setState] = useState<'first' | 'imported' | 'resetting'>('first')
  const isOffered = settingsImport.isOfferedTo(camera)
  useOnPageOpen(() => {
    if (isOffered) analytics.trackImportOffer('', camera.model)
  })
  if (!isOffered) return null
  const hasDefaults = settingsImport.hasDefaults(camera)

  const copy = async () => {
    analytics.track('importSettings')
    analytics.trackImportOffer('_Next', camera.model)
    if (await router.push(cameraSettingsImportRoute, { cameraId: camera.id })) setState('imported')
  }
  const reset = async () => {
    analytics.track('settingsReset')
    feedback.clearMessage()
    setState('resetting')
    try {
      await settingsImport.reset(camera)
      feedback.showMessage(hasDefaults ? texts.resetDone : texts.undone, { type: 'successful' })
      setState('first')
    } catch (error) {
      feedback.showFailure(error, texts.notReset)
      setState('imported')
    }
  }
  const isDone = state !== 'first'
  return (
    <DeviceSetupStepCard
      icon={SlidersHorizontal}
      title={texts.card}
      isDone={isDone}
      statusText={isDone ? texts.cardDone : texts.cardHint}
    >
      {!isDone && (
        <Button look="outlined" onClick={() => void copy()}>
          {texts.title}
        </Button>
      )}
      {isDone && (
        <Button isWorking={state === 'resetting'} onClick={() => void reset()}>
          {hasDefaults ? texts.reset : texts.undo}
        </Button>
      )}
    </DeviceSetupStepCard>
  )
}
