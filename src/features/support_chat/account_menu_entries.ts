import { MessageCircle } from 'lucide-react'
import { defineTexts } from '../../kernel/texts'
import type { AccountMenuEntry } from '../../widgets/frames/account_menu_entry'
import { openSupportChat } from './support_chat_routes'

const texts = defineTexts({ chatSupport: 'Chat support' })

export const accountMenuEntries: readonly AccountMenuEntry[] = [
  {
    place: 'supportChat',
    name: texts.chatSupport,
    icon: MessageCircle,
    testId: 'account_support_chat',
    isOffered: flags => flags.isOn('supportChatbot'),
    open: openSupportChat,
  },
]
