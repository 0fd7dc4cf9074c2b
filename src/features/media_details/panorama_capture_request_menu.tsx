/*
 * Offers a menu that asks the camera of a panorama for a new photo or video. The outer component
 * rejects unsuitable items, and the inner one combines the stored camera record, the state of the
 * request and the direction in which the panorama is viewed. A chosen entry goes through
 * `requestCapture`, which tracks it and passes a callback to `requestMediaOrOfferHigherLimit`, and
 * that callback makes the actual request.
 */
import { useEffect } from 'react'
import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { OnDemandUseCase } from '../../domain/devices/photo_or_video_requests/on_demand_use_case'
import { PhotoOrVideoRequestBloc } from '../../domain/devices/photo_or_video_requests/photo_or_video_request_bloc'
import { LocalCamerasUseCase } from '../../domain/devices/stored_on_phone/local_cameras_use_case'
import { Feedback } from '../../kernel/feedback'
import { useDependency, useRouter } from '../../kernel/page_context'
import { useObservableValue } from '../../kernel/state'
import { getTestIdAttributes } from '../../kernel/test_attributes'
import { useTimeDependentValue } from '../../kernel/use_time_dependent_value'
import { isVideoRequest, type OnDemandType } from '../../models/camera/current_camera_activity'
import { is360Camera } from '../../models/camera/device_kind'
import {
  canRequestPhotos,
  isPhotoOrVideoRequestPending,
  isReadyForPhotoOrVideoRequest,
} from '../../models/camera/photo_and_video_request_rules'
import type { GalleryItemModel } from '../../models/gallery/gallery_item_model'
import { isPanorama } from '../../models/gallery/panorama_parts_and_directions'
import { Menu, MenuItem } from '../../widgets/frames/menu'
import { OndemandPhoto } from '../../widgets/icons/assets/common'
import { Button } from '../../widgets/touch/button'
import { requestMediaOrOfferHigherLimit } from '../plans/plans_api'
import styles from './high_quality_media_request_status_view.module.css'
import { panoramaRequestMenuTexts as texts } from './panorama_capture_request_menu_texts'
import { PanoramaViewingDirectionState } from './panorama_viewing_direction_state'

/**
 * The row index is the zone number minus one, and each row holds the photo type before the video
 * type. `as const` keeps the literal types, while `satisfies` rejects a name that isn't an
 * `OnDemandType`.
 */
const zoneTypes = [
  ['photoZone1', 'videoZone1'],
  ['photoZone2', 'videoZone2'],
  ['photoZone3', 'videoZone3'],
  ['photoZone4', 'videoZone4'],
  ['photoZone5', 'videoZone5'],
  ['photoZone6', 'videoZone6'],
] as const satisfies readonly (readonly OnDemandType[])[]

/**
 * A menu to request a new photo or video from the panorama's camera, either in all directions or only in the visible
 * one.
 */
export function PanoramaCaptureRequestMenu({ item }: { readonly item: GalleryItemModel }) {
  // These checks sit outside `Requests` so that its hooks and its `watch` effect run only for
  // items that can have the menu.
  const { device, imageSource } = item
  if (!device || imageSource !== 'device' || !isPanorama(item)) return null
  return <Requests item={item} id={device.physicalDeviceIdentifier} />
}

interface RequestsProps {
  readonly item: GalleryItemModel
  /**
   * The camera's `physicalDeviceIdentifier`, which is the key for both the camera records and the
   * request states.
   */
  readonly id: string
}

function Requests({ item, id }: RequestsProps) {
  const analytics = useDependency(AnalyticsUseCase)
  const feedback = useDependency(Feedback)
  const onDemand = useDependency(OnDemandUseCase)
  const requests = useDependency(PhotoOrVideoRequestBloc)
  const router = useRouter()
  const viewingDirection = useDependency(PanoramaViewingDirectionState)
  // The result is undefined while there are no records or none matches, and then nothing is
  // rendered.
  const camera = useObservableValue(useDependency(LocalCamerasUseCase).cameras.records)?.find(
    record => record.id === id,
  )
  const isSending = useObservableValue(requests.requestStates).get(id) === 'sending'
  // An unknown camera counts as not ready. The rule is passed as a function, so the hook can
  // evaluate it again without a new camera record.
  const isReady = useTimeDependentValue(() => camera !== undefined && isReadyForPhotoOrVideoRequest(camera))
  // The value is ignored on purpose. Subscribing renders the component again when the zone
  // changes, so that `zoneOf` below is read anew and the labels and request types follow the view.
  useObservableValue(viewingDirection.zone)
  // React calls what `watch` returns as the cleanup of the effect, so the watching ends with the
  // component.
  useEffect(() => onDemand.watch(), [onDemand])

  // Hide the menu while the camera accepts no requests for photos. The user can turn them on in the list of cameras.
  if (!camera || !canRequestPhotos(camera) || camera.onDemandState === 'off') return null
  const zone = viewingDirection.zoneOf(item)
  // Zone 3 reads index 2 and gives `photoZone3` and `videoZone3`. A number without a row falls
  // back to the first one.
  const [photo, video] = zoneTypes[zone - 1] ?? zoneTypes[0]
  const requestCapture = (type: OnDemandType) => {
    analytics.track('Gallery Media Detail_On Demand_Type', { 'On Demand Option Selected': type })
    const itemType = isVideoRequest(type) ? 'odVideo' : 'odPhoto'
    // A result other than undefined from `request` counts as having reached the limit. `force` is
    // left to the caller of this callback.
    const isAtLimit = async (force?: boolean) => (await requests.request(camera, type, force)) !== undefined
    // The inner `void` means that `runIfConnected` doesn't wait for the request or for an offer
    // that follows it.
    void feedback.runIfConnected(
      () =>
        void requestMediaOrOfferHigherLimit(
          router,
          feedback,
          { camera, itemType, source: 'mediaDetailsPage' },
          isAtLimit,
        ),
    )
  }
  // The button is disabled whenever the camera isn't ready, but it shows work only while a request
  // is being sent or is pending. A camera that is unready for another reason gets a disabled
  // button without the progress state.
  return (
    <Menu
      onOpen={() => analytics.track('Gallery Media Detail_On Demand')}
      button={
        <Button
          look="outlined"
          className={styles.action}
          icon={OndemandPhoto}
          isWorking={isSending || (!isReady && isPhotoOrVideoRequestPending(camera.onDemandState))}
          disabled={isSending || !isReady}
          {...getTestIdAttributes('mediaDetails_on_demand')}
        >
          {texts.onDemand}
        </Button>
      }
    >
      {is360Camera(camera.model) && <MenuItem label={texts.photo360} onChoose={() => requestCapture('photo360')} />}
      <MenuItem label={texts.photoOfZone(zone)} onChoose={() => requestCapture(photo)} />
      <MenuItem label={texts.videoOfZone(zone)} onChoose={() => requestCapture(video)} />
    </Menu>
  )
}
