import { useCallback, useState } from 'react'
import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { LocalCamerasUseCase } from '../../domain/devices/local_cameras_use_case'
import { Feedback } from '../../kernel/feedback'
import { marked } from '../../kernel/labels'
import { useInstance, useLeaveGuard, useRouter } from '../../kernel/page_context'
import type { PageProps } from '../../kernel/route'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import { hasValidLocation } from '../../models/location_coordinates'
import text from '../../theme/text.module.css'
import { PageFrame } from '../../widgets/frames/page_frame'
import { VovaririLogo } from '../../widgets/icons/assets/vovariri'
import { LinkRow } from '../../widgets/setting_rows/link_row'
import { PlaceholderWidget } from '../../widgets/states/state_views'
import { Button } from '../../widgets/touch/button'
import { editLocationRoute } from '../map/map_routes'
import { AlignView } from './align_view'
import type { PlacingArgument } from './forecast_routes'
import { measureHeading } from './lens_compass'
import styles from './placing_page.module.css'
import { placingTexts as texts } from './placing_texts'

type Step =
  | { readonly kind: 'welcome' | 'list' }
  /** The user stands before the camera, or behind it. */
  | { readonly kind: 'front' | 'back'; readonly camera: AppCameraModel }

const event = 'Vovariri_Get Started'
const aligned = `${event}_Set Camera Location_Select Camera_Align Camera`

const backEvents = {
  welcome: 'Vovariri_Welcome Screen_Back',
  list: `${event}_Set Camera Location_Camera Selection_Back`,
  front: `${aligned}_Back`,
  back: undefined,
} as const

/**
 * From a camera in the woods to its place on the map. The phone's compass tells where the camera looks; who has none, or
 * doesn't want to lend the phone's eye, turns the dial over the map instead.
 */
export default function PlacingPage({ argument, close }: PageProps<PlacingArgument, AppCameraModel>) {
  const { cameras, hasWelcome } = argument
  const [only, ...others] = cameras
  const analytics = useInstance(AnalyticsUseCase)
  const feedback = useInstance(Feedback)
  const local = useInstance(LocalCamerasUseCase)
  const router = useRouter()
  const [steps, setSteps] = useState<readonly Step[]>([{ kind: hasWelcome ? 'welcome' : 'list' }])
  const step = steps.at(-1)
  const go = (next: Step) => setSteps([...steps, next])

  useLeaveGuard(
    useCallback(() => {
      const left = steps.at(-1)
      const reported = left && backEvents[left.kind]
      if (reported) {
        analytics.track(reported, 'camera' in left ? { 'Camera Model': left.camera.modelName ?? '' } : {})
      }
      if (steps.length === 1) return true
      setSteps(steps.slice(0, -1))
      return false
    }, [steps, analytics]),
  )

  /** The app's own editor, with the measured direction on its dial. */
  const edit = async (camera: AppCameraModel, rotateAngle?: number) => {
    const { id, model, imei } = camera
    await router.push(editLocationRoute, {
      cameraId: id,
      deviceModel: model,
      mode: 'editLocationAndDirection',
      imei,
      rotateAngle,
    })
    // Also when the user has left the dial alone: the place is saved before.
    const now = local.cameras.find(id)
    if (!now || !hasValidLocation(now)) return
    if (rotateAngle !== undefined) {
      analytics.track(`${aligned}_Set Location_Map_Confirm Location`, { 'Camera Model': camera.modelName ?? '' })
    }
    close(now)
  }
  const choose = async (camera: AppCameraModel) => {
    analytics.track(`${event}_Set Camera Location_Camera Selection_Select Camera`, {
      'Camera Model': camera.modelName ?? '',
    })
    const heading = await feedback.whileLoading(measureHeading()).catch(() => undefined)
    if (heading === undefined) await edit(camera)
    else go({ kind: 'front', camera })
  }
  const measure = async ({ kind, camera }: Extract<Step, { camera: AppCameraModel }>) => {
    analytics.track(`${aligned}_Set Location`, { 'Camera Model': camera.modelName ?? '' })
    const heading = await feedback.whileLoading(measureHeading()).catch(() => undefined)
    if (heading === undefined) feedback.showMessage(texts.noCompass, { type: 'error', staticText: true })
    // Who looks the camera in the eye looks the other way.
    await edit(camera, heading === undefined ? undefined : (heading + (kind === 'front' ? 180 : 0)) % 360)
  }

  if (step?.kind === 'welcome') {
    const start = () => {
      analytics.track(event)
      if (only) go({ kind: 'list' })
      else close()
    }
    return (
      <PageFrame
        title={texts.title}
        bottom={
          <Button look="filled" onClick={start} {...marked('forecast_start')}>
            {texts.start}
          </Button>
        }
      >
        <PlaceholderWidget
          image={VovaririLogo}
          title={texts.welcomeTitle}
          message={texts.welcomeMessage}
          ignoreConnectivity
        />
      </PageFrame>
    )
  }
  if (step && 'camera' in step) {
    const { kind, camera } = step
    const skip = () => {
      analytics.track(`${aligned}_Match Camera Outline Failed`, { 'Camera Model': camera.modelName ?? '' })
      if (kind === 'front') go({ kind: 'back', camera })
      else void edit(camera)
    }
    return (
      <PageFrame
        title={texts.alignTitle}
        content="fills"
        bottom={
          <>
            <Button look="filled" onClick={() => void measure(step)} {...marked('placing_measure')}>
              {texts.measure}
            </Button>
            <Button onClick={skip}>{kind === 'front' ? texts.cannotFront : texts.byHand}</Button>
          </>
        }
      >
        <AlignView
          side={kind}
          hint={kind === 'front' ? texts.alignFront : texts.alignBack}
          onRefused={() => {
            setSteps(steps.slice(0, -1))
            void edit(camera)
          }}
        />
      </PageFrame>
    )
  }
  return (
    <PageFrame title={texts.listTitle}>
      <p className={`${styles.message} ${text.bodyLarge}`}>{texts.listMessage}</p>
      {[only, ...others].map(
        camera => camera && <LinkRow key={camera.id} name={camera.name} onOpen={() => void choose(camera)} />,
      )}
    </PageFrame>
  )
}
