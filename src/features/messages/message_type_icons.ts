import { Mail } from 'lucide-react'
import type { InboxMessageType } from '../../domain/messages/local_message_model'
import { AccountIcon, CameraIcon, MarketingIcon, SystemIcon } from '../../widgets/icons/assets/message_center'
import type { IconComponent } from '../../widgets/icons/icon'

const icons: Readonly<Record<InboxMessageType, IconComponent>> = {
  account: AccountIcon,
  system: SystemIcon,
  camera: CameraIcon,
  marketing: MarketingIcon,
}

export const getMessageTypeIcon = (type: InboxMessageType | undefined): IconComponent => (type ? icons[type] : Mail)
