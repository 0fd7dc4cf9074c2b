import { Camera } from 'lucide-react'
import { AnalyticsUseCase } from '../../../diagnostics/analytics_use_case'
import {
  deviceAnalyticsProperties,
  getPhotoOrVideoRequestEventName,
} from '../../../domain/devices/device_analytics_properties'
import {
  type LocalPhotoOrVideoRequestState,
  PhotoOrVideoRequestBloc,
} from '../../../domain/devices/photo_or_video_requests/photo_or_video_request_bloc'
import { Feedback } from '../../../kernel/feedback'
import { createLazyComponent } from '../../../kernel/lazy_component'
import { useDependency, useRouter } from '../../../kernel/page_context'
import { useObservableValue } from '../../../kernel/state'
import { getTestIdAttributes } from '../../../kernel/test_attributes'
import { useTimeDependentValue } from '../../../kernel/use_time_dependent_value'
import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import { isVideoRequest, type OnDemandType } from '../../../models/camera/current_camera_activity'
import {
  getPanoramaCameraPhotoDirections,
  isReadyForPhotoOrVideoRequest,
  type PanoramaCameraPhotoDirections,
} from '../../../models/camera/photo_and_video_request_rules'
import { Menu, MenuItem } from '../../../widgets/frames/menu'
import { Button } from '../../../widgets/touch/button'
import { requestMediaOrOfferHigherLimit } from '../../plans/plans_api'
import { deviceCardActionTexts as texts } from './device_card_action_texts'
import { EnablePhotoRequestsButton } from './enable_photo_requests_button'

const OnDemandZoneDialog = createLazyComponent(() => import('./on_demand_zone_dialog'))

/**
 * Returns the state of a photo or video request while the app is sending it, or after it has timed out. The camera
 * reports all other states.
 */
export function useLocalPhotoOrVideoRequestState(id: string): LocalPhotoOrVideoRequestState | undefined {
  const onDemand = useDependency(PhotoOrVideoRequestBloc)
  return useObservableValue(onDemand.requestStates, states => states.get(id))
}

/**
 * A button to request a photo or video from a camera. The user chooses between them in a menu. For a panoramic camera,
 * they also choose a direction.
 */
export function RequestPhotoOrVideoButton({ camera }: { readonly camera: AppCameraModel }) {
  const onDemand = useDependency(PhotoOrVideoRequestBloc)
  const router = useRouter()
  const feedback = useDependency(Feedback)
  const analytics = useDependency(AnalyticsUseCase)
  const localState = useLocalPhotoOrVideoRequestState(camera.id)
  const isReady = useTimeDependentValue(() => isReadyForPhotoOrVideoRequest(camera))
  const zones = getPanoramaCameraPhotoDirections(camera)
  const state = camera.onDemandState

  const request = (type: OnDemandType) => {
    const event = getPhotoOrVideoRequestEventName(type)
    const itemType = isVideoRequest(type) ? 'odVideo' : 'odPhoto'
    void requestMediaOrOfferHigherLimit(
      router,
      feedback,
      { camera, itemType, source: 'deviceCard' },
      async isForced => {
        if (event) analytics.track(event, deviceAnalyticsProperties(camera, { type, isForced: isForced === true }))
        return (await onDemand.request(camera, type, isForced)) !== undefined
      },
    )
  }
  const chooseZone = async (zones: PanoramaCameraPhotoDirections) => {
    const type = await feedback.dialog(OnDemandZoneDialog, { ...zones, rotateAngle: camera.rotateAngle })
    if (type === 'cancel') analytics.track('Device Card_OnDemand_Cancel', deviceAnalyticsProperties(camera))
    else if (type) request(type)
  }
  const isSending = localState === 'sending'
  const isAwaiting = localState !== undefined || !isReady
  const buttonProps = {
    look: 'outlined',
    icon: Camera,
    isWorking: isSending,
    ignoresTaps: isAwaiting && !isSending,
    children: (
      <span {...getTestIdAttributes(zones ? 'on_demand_disable' : 'on_demand_enable_popup')}>
        {texts.camerasOnDemand}
      </span>
    ),
    ...getTestIdAttributes('deviceList_onDemand', { value: camera.name }),
  } as const

  if (state === 'off') return <EnablePhotoRequestsButton camera={camera} />
  if (zones) return <Button {...buttonProps} onClick={() => void chooseZone(zones)} />
  return (
    <Menu
      button={<Button {...buttonProps} />}
      isBlocked={isAwaiting}
      onOpen={() => analytics.track('Device Card_OnDemand', deviceAnalyticsProperties(camera))}
    >
      <MenuItem label={texts.onDemandType.photo} onChoose={() => request('photo')} />
      <MenuItem label={texts.onDemandType.video} onChoose={() => request('video')} />
    </Menu>
  )
}
