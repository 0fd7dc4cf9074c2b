import { LocalCamerasUseCase } from '../../domain/devices/stored_on_phone/local_cameras_use_case'
import type { DeviceCardButtonOrNotice } from '../../domain/home/device_card_button_or_notice'
import { Router } from '../../kernel/router'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import { hasPermission } from '../../models/camera/device_access_rights'
import { deviceTypeOf, supportsLiveView } from '../../models/camera/device_kind'
import { isLiveViewAvailable } from '../../models/camera/live_view_button_state'
import { canRequestPhotos } from '../../models/camera/photo_and_video_request_rules'
import { camerasViewMode } from '../../storage/display_preferences'
import { PreferenceStore } from '../../storage/preference_store'
import { cameraGalleryRoute } from '../gallery/gallery_routes'
import { DeviceSettingsButton } from './actions/device_settings_button'
import { canUpdateFirmware, UpdateCameraFirmwareButton } from './actions/firmware_button'
import { LiveViewButton } from './actions/live_view_button'
import { RemoveSharedDeviceButton } from './actions/remove_shared_device_button'
import { RequestPhotoOrVideoButton } from './actions/request_photo_or_video_button'
import { camerasTexts } from './cameras_texts'
import { getCameraListViewMode } from './list/view_modes'

/**
 * Whether to show the live view button. It's also shown until the camera's plan is loaded. Otherwise, an expanded card
 * could change its height while the user is about to tap something.
 */
const mayHaveLiveView = (camera: AppCameraModel) =>
  isLiveViewAvailable(camera) ||
  (!camera.isPlanKnown && supportsLiveView(camera.model) && hasPermission(camera, 'requestLiveView'))

const place = 'action'

export const deviceCardButtonsAndNotices: readonly DeviceCardButtonOrNotice[] = [
  { place, key: 'liveView', rank: 'first', isShown: mayHaveLiveView, Content: LiveViewButton },
  { place, key: 'onDemand', rank: 'first', isShown: canRequestPhotos, Content: RequestPhotoOrVideoButton },
  // Users who may not change the settings see the device's details there.
  { place, key: 'settings', rank: 'usual', isShown: () => true, Content: DeviceSettingsButton },
  { place, key: 'firmware', rank: 'last', isShown: canUpdateFirmware, Content: UpdateCameraFirmwareButton },
  {
    place,
    key: 'removeShared',
    rank: 'last',
    isShown: ({ isForeign }) => isForeign,
    Content: RemoveSharedDeviceButton,
    isShownOutOfService: true,
  },
  {
    place: 'tap',
    key: 'photos',
    isShown: ({ model }) => deviceTypeOf(model) === 'camera',
    label: camerasTexts.openGallery,
    open: (get, camera) => {
      const count = get(LocalCamerasUseCase).cameras.records.value?.length ?? 0
      const startsWithLargeTiles =
        getCameraListViewMode(get(PreferenceStore).of(camerasViewMode).value, count).layout === 'item'
      void get(Router).push(cameraGalleryRoute, { camera, startsWithLargeTiles })
    },
  },
]
