import { DebugMode } from '../../diagnostics/debug_mode'
import type { DeviceCardPart } from '../../domain/home/device_card_part'
import { CameraDebugInfo } from './camera_debug_info'

const linesPx = 72

export const deviceCardParts: readonly DeviceCardPart[] = [
  {
    place: 'below',
    key: 'debug',
    isShown: (_, { get }) => get(DebugMode).isOn.value,
    changes: get => get(DebugMode).isOn.pipe(),
    heightPx: textScale => linesPx * textScale,
    Content: CameraDebugInfo,
  },
]
