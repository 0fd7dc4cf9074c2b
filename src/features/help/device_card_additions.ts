import { DebugMode } from '../../diagnostics/debug_mode'
import type { DeviceCardAddition } from '../../domain/home/device_card_addition'
import { CameraDebugInfo } from './camera_debug_info'

const linesPx = 72

export const deviceCardAdditions: readonly DeviceCardAddition[] = [
  {
    place: 'below',
    key: 'debug',
    isShown: (_, { get }) => get(DebugMode).isOn.value,
    changes: get => get(DebugMode).isOn.pipe(),
    heightPx: textScale => linesPx * textScale,
    Content: CameraDebugInfo,
  },
]
