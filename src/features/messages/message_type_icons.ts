import type { MessageType } from '../../domain/messages/local_message_model'
import { AccountIcon, CameraIcon, MarketingIcon, SystemIcon } from '../../widgets/icons/assets/message_center'
import type { IconShape } from '../../widgets/icons/icon'

export const messageTypeIcons: Readonly<Record<MessageType, IconShape>> = {
  account: AccountIcon,
  system: SystemIcon,
  camera: CameraIcon,
  marketing: MarketingIcon,
}
