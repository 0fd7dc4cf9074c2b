import { DebugMode } from '../../diagnostics/debug_mode'
import type { DeviceCardButtonOrNotice } from '../../domain/home/device_card_button_or_notice'
import { CameraDebugInfo } from './camera_debug_info'

export const deviceCardButtonsAndNotices: readonly DeviceCardButtonOrNotice[] = [
  {
    place: 'below',
    key: 'debug',
    isShown: (_, { get }) => get(DebugMode).isOn.value,
    changes: get => get(DebugMode).isOn.pipe(),
    heightRem: 4.5,
    Content: CameraDebugInfo,
  },
]
