import { SlidersHorizontal } from 'lucide-react'
import { useState } from 'react'
import { LocalCamerasUseCase } from '../../../domain/devices/local_cameras_use_case'
import { Feedback } from '../../../kernel/feedback'
import { useInstance, useRouter } from '../../../kernel/page_context'
import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import { deviceTypeOf } from '../../../models/camera/device_kind'
import { Button } from '../../../widgets/touch/button'
import { DeviceOnboardingAnalyticsUseCase } from '../onboarding_analytics'
import { importSettingsRoute } from '../onboarding_routes'
import { importTexts as texts } from './import_texts'
import { SettingsImport } from './settings_import'
import { SetupCard } from './setup_card'

/** Offers the settings of another camera, where there is one that has some. */
export function SettingsCard({ camera }: { readonly camera: AppCameraModel }) {
  const router = useRouter()
  const feedback = useInstance(Feedback)
  const analytics = useInstance(DeviceOnboardingAnalyticsUseCase)
  const settingsImport = useInstance(SettingsImport)
  const { cameras } = useInstance(LocalCamerasUseCase)
  const [state, setState] = useState<'first' | 'imported' | 'resetting'>('first')
  const hasSource = cameras.records.value?.some(
    other => other.id !== camera.id && deviceTypeOf(other.model) === 'camera' && other.hasSubscription,
  )
  if (deviceTypeOf(camera.model) !== 'camera' || !hasSource) return null

  const copy = async () => {
    analytics.track('importSettings')
    if (!(await router.push(importSettingsRoute, { cameraId: camera.id }))) return
    analytics.track('imported')
    setState('imported')
  }
  const reset = async () => {
    setState('resetting')
    try {
      await settingsImport.reset(camera)
      feedback.showMessage(texts.resetDone, { type: 'successful' })
      setState('first')
    } catch (error) {
      feedback.showFailure(error, texts.notReset)
      setState('imported')
    }
  }
  const isDone = state !== 'first'
  return (
    <SetupCard
      icon={SlidersHorizontal}
      title={texts.card}
      isDone={isDone}
      words={isDone ? texts.cardDone : texts.cardHint}
    >
      {!isDone && (
        <Button look="outlined" onClick={() => void copy()}>
          {texts.title}
        </Button>
      )}
      {isDone && settingsImport.defaultsOf(camera) && (
        <Button isWorking={state === 'resetting'} onClick={() => void reset()}>
          {texts.reset}
        </Button>
      )}
    </SetupCard>
  )
}
