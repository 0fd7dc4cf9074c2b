import type { CardPart } from '../../domain/home/card_part'
import { hasPermission } from '../../models/camera/access_rights'
import { ShareButton } from './share_button'

export const cardParts: readonly CardPart[] = [
  {
    place: 'action',
    key: 'share',
    rank: 'usual',
    isShown: camera => camera.hasSubscription && hasPermission(camera, 'viewSharedDevices'),
    Content: ShareButton,
  },
]
