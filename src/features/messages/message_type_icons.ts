import { Mail } from 'lucide-react'
import type { MessageType } from '../../domain/messages/local_message_model'
import { AccountIcon, CameraIcon, MarketingIcon, SystemIcon } from '../../widgets/icons/assets/message_center'
import type { IconShape } from '../../widgets/icons/icon'

const icons: Readonly<Record<MessageType, IconShape>> = {
  account: AccountIcon,
  system: SystemIcon,
  camera: CameraIcon,
  marketing: MarketingIcon,
}

/** Messages without a type have the icon of a letter. */
export const messageIconOf = (type: MessageType | undefined): IconShape => (type ? icons[type] : Mail)
