import { MapPin, X } from 'lucide-react'
import { useMemo, useState } from 'react'
import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { LocalCamerasUseCase } from '../../domain/devices/stored_on_phone/local_cameras_use_case'
import { LocationUseCase } from '../../domain/location/location_use_case'
import { commonTexts } from '../../kernel/common_texts'
import { Feedback } from '../../kernel/feedback'
import { useDependency, usePageLeaveGuard, useRouter } from '../../kernel/page_context'
import type { PageProps } from '../../kernel/route'
import { getTestIdAttributes } from '../../kernel/test_attributes'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import { hasValidLocation } from '../../models/location_coordinates'
import { wrapDegrees } from '../../utils/wrap_degrees'
import { AppBarButton } from '../../widgets/frames/app_bar'
import { PageFrame } from '../../widgets/frames/page_frame'
import { StepperWidget } from '../../widgets/frames/stepper_widget'
import { VovaririLogo } from '../../widgets/icons/assets/vovariri'
import { PlaceholderWidget } from '../../widgets/states/placeholders_and_shimmering_skeletons'
import { Button } from '../../widgets/touch/button'
import { deviceLocationEditorRoute, unplacedCameraPickerRoute } from '../map/map_routes'
import {
  createCameraLocationAnalyticsTracker,
  cameraLocationAnalyticsEventNames as events,
  trackCameraLocationSetupExit,
} from './camera_location_analytics'
import { cameraLocationSetupTexts as texts } from './camera_location_setup_texts'
import { CamerasWithoutLocationList } from './cameras_without_location_list'
import type { CameraLocationSetupArgs } from './forecast_routes'
import { measurePhoneCameraHeading } from './rear_camera_compass'
import { ViewfinderWithCameraOutline } from './viewfinder_with_camera_outline'

type StepWithoutCamera<Kind> = { readonly kind: Kind; readonly camera?: undefined }
type Step =
  | StepWithoutCamera<'welcome'>
  | StepWithoutCamera<'reason'>
  | StepWithoutCamera<'list'>
  /** Steps for measuring the camera's direction with the phone. The user stands in front of the camera or behind it. */
  | { readonly kind: 'front' | 'back'; readonly camera: AppCameraModel }

/** Steps of the flow: the current one first, then those that the user can go back to. */
type Steps = readonly [Step, ...Step[]]

/** The compass only needs an approximate position, so don't let the user wait long for it. */
const locationTimeoutMs = 5000

/**
 * Flow for setting a camera's location and direction. The direction is measured with the phone's compass. Without a
 * compass or access to the phone's camera, the user sets it with the dial over the map instead.
 */
export default function SetCameraLocationPage({ argument, close }: PageProps<CameraLocationSetupArgs, AppCameraModel>) {
  const { cameras, beginsWith } = argument
  const [first, ...others] = cameras
  const onlyCamera = others.length === 0 ? first : undefined
  const analytics = useDependency(AnalyticsUseCase)
  const feedback = useDependency(Feedback)
  const devices = useDependency(LocalCamerasUseCase)
  const location = useDependency(LocationUseCase)
  const router = useRouter()
  const track = useMemo(() => createCameraLocationAnalyticsTracker(analytics), [analytics])
  const [steps, setSteps] = useState<Steps>([{ kind: beginsWith } as Step])
  const [step] = steps
  const go = (next: Step) => setSteps([next, ...steps])

  usePageLeaveGuard(() => {
    const [{ kind, camera }, previous, ...earlier] = steps
    trackCameraLocationSetupExit(track, kind, 'Back', camera)
    if (previous) setSteps([previous, ...earlier])
    return !previous
  })
  /** The button that closes the whole flow. It isn't needed in the first step, where the back arrow does the same. */
  const closeButton = steps.length > 1 && (
    <AppBarButton
      icon={X}
      label={commonTexts.actionClose}
      onTap={() => {
        trackCameraLocationSetupExit(track, step.kind, 'Cancel', step.camera)
        close()
      }}
    />
  )

  /** Opens the location editor, with the measured direction on its dial. */
  const edit = async (camera: AppCameraModel, stepsBefore: number, rotateAngle?: number) => {
    const { id, model, imei, name } = camera
    const stepShare = 1 / (stepsBefore + 1)
    await router.push(deviceLocationEditorRoute, {
      cameraId: id,
      deviceModel: model,
      mode: 'editLocationAndDirection',
      imei,
      rotateAngle,
      flowProgress: { title: texts.placing(name), atLocation: 1 - stepShare, atDirection: 1 - stepShare / 2 },
    })
    // Check the camera's location instead of the editor's result. The result is missing if the user has saved the
    // location, but left before setting the direction.
    const updated = devices.cameras.find(id)
    const isPlaced = updated !== undefined && hasValidLocation(updated)
    if (rotateAngle !== undefined) track(isPlaced ? events.confirmed : events.notConfirmed, camera)
    // If the camera is gone, the editor has already said so.
    if (isPlaced || !updated) close(updated)
  }
  const pick = async (camera: AppCameraModel) => {
    track(events.picked, camera)
    const heading = await feedback.whileLoading(measurePhoneCameraHeading()).catch(() => undefined)
    if (heading === undefined) await edit(camera, 0)
    else go({ kind: 'front', camera })
  }
  const pickOnMap = async () => {
    track(events.map)
    const camera = await router.push(unplacedCameraPickerRoute, { cameras })
    if (camera) await pick(camera)
    else track(events.mapLeft)
  }

  if (step.kind === 'welcome') {
    const start = () => {
      track(events.started)
      if (first) go({ kind: 'reason' })
      else close()
    }
    return (
      <PageFrame
        title={texts.title}
        bottom={
          <Button look="filled" onClick={start} {...getTestIdAttributes('forecast_start')}>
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
  if (step.kind === 'reason') {
    const place = () => {
      track(events.placing)
      if (onlyCamera) void pick(onlyCamera)
      else go({ kind: 'list' })
    }
    return (
      <PageFrame
        title={texts.title}
        actions={closeButton}
        bottom={
          <Button look="filled" onClick={place} {...getTestIdAttributes('placing_start')}>
            {onlyCamera ? texts.placeOne : texts.place}
          </Button>
        }
      >
        <PlaceholderWidget
          image={MapPin}
          title={onlyCamera ? texts.reasonTitleOfOne(onlyCamera.name) : texts.reasonTitle}
          message={texts.reasonMessage}
          ignoreConnectivity
        />
      </PageFrame>
    )
  }
  if (step.kind === 'list') {
    return (
      <PageFrame
        title={texts.listTitle}
        actions={closeButton}
        bottom={!onlyCamera && <Button onClick={() => void pickOnMap()}>{texts.showMap}</Button>}
      >
        <CamerasWithoutLocationList cameras={cameras} onPick={camera => void pick(camera)} />
      </PageFrame>
    )
  }

  const { kind, camera } = step
  const isInFront = kind === 'front'
  const stepsBefore = isInFront ? 1 : 2
  const measure = async () => {
    if (isInFront) track(events.measured, camera)
    const locate = async () => (await location.getCurrentLocation(locationTimeoutMs)) ?? location.location.value
    const heading = await feedback.whileLoading(measurePhoneCameraHeading(locate)).catch(() => 'unawaited' as const)
    if (heading === 'unawaited') return
    if (heading === undefined) feedback.showMessage(texts.noCompass, { type: 'error', staticText: true })
    // A user in front of the camera points the phone at it, so the camera looks in the opposite direction.
    await edit(camera, stepsBefore, heading === undefined ? undefined : wrapDegrees(heading + (isInFront ? 180 : 0)))
  }
  const skip = () => {
    if (!isInFront) return void edit(camera, stepsBefore)
    track(events.notAligned, camera)
    go({ kind: 'back', camera })
  }
  const skipToMap = () => {
    const [, previous, ...earlier] = steps
    if (previous) setSteps([previous, ...earlier])
    void edit(camera, 0)
  }
  return (
    <PageFrame
      title={texts.alignTitle}
      actions={closeButton}
      banner={<StepperWidget title={texts.placing(camera.name)} progress={isInFront ? 0 : 1 / 3} />}
      content="fills"
      bottom={
        <>
          <Button look="filled" onClick={() => void measure()} {...getTestIdAttributes('placing_measure')}>
            {texts.measure}
          </Button>
          <Button onClick={skip}>{isInFront ? texts.cannotFront : texts.byHand}</Button>
        </>
      }
    >
      <ViewfinderWithCameraOutline
        side={kind}
        hint={isInFront ? texts.alignFront : texts.alignBack}
        onRefused={skipToMap}
      />
    </PageFrame>
  )
}
