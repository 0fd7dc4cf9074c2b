import { MessageCircle } from 'lucide-react'
import { useFeatureFlag } from '../../diagnostics/feature_flags/use_feature_flag'
import { useDependencyGetter } from '../../kernel/page_context'
import { getTestIdAttributes } from '../../kernel/test_attributes'
import { IconButton } from '../../widgets/touch/button'
import { openSupportChat } from '../support_chat/support_chat_routes'
import { camerasTexts as texts } from './cameras_texts'

/** Opens the support chat. The button is in the app bar, since a floating one would cover the buttons of the cards. */
export function SupportChatButton() {
  const get = useDependencyGetter()
  const isOffered = useFeatureFlag('supportChatbot')
  if (!isOffered) return null
  return (
    <IconButton
      icon={MessageCircle}
      aria-label={texts.supportChat}
      onClick={() => openSupportChat(get)}
      {...getTestIdAttributes('deviceList_support_chat')}
    />
  )
}
