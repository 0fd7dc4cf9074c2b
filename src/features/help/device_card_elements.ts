import { DebugMode } from '../../diagnostics/debug_mode'
import type { DeviceCardElement } from '../../domain/home/device_card_element'
import { CameraDebugInfo } from './camera_debug_info'

const linesPx = 72

export const deviceCardElements: readonly DeviceCardElement[] = [
  {
    place: 'below',
    key: 'debug',
    isShown: (_, { get }) => get(DebugMode).isOn.value,
    changes: get => get(DebugMode).isOn.pipe(),
    heightPx: textScale => linesPx * textScale,
    Content: CameraDebugInfo,
  },
]
