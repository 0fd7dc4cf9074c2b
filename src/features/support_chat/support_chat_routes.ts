import { Gatekeeper } from '../../diagnostics/gatekeeper'
import { SpecialModeUseCase } from '../../domain/session/special_mode_use_case'
import { commonTexts } from '../../kernel/common_texts'
import { Feedback } from '../../kernel/feedback'
import { useInstance, useRouter } from '../../kernel/page_context'
import { route } from '../../kernel/route'
import { useValue } from '../../kernel/state'

const supportChatRoute = route('/home/support-chat', () => import('./support_chat_page'))

/** Opens the chat with the support. Nothing while it isn't offered. */
export function useSupportChat(): (() => void) | undefined {
  const router = useRouter()
  const feedback = useInstance(Feedback)
  const specialMode = useInstance(SpecialModeUseCase)
  const gatekeeper = useInstance(Gatekeeper)
  const isOffered = useValue(gatekeeper.told, () => gatekeeper.isOn('supportChatbot'))
  if (!isOffered) return undefined
  return () => {
    if (specialMode.mode.value === 'demo') feedback.showMessage(commonTexts.notSupportedInDemoModeError)
    else void router.push(supportChatRoute)
  }
}
