import { SpecialModeUseCase } from '../../domain/session/demo_mode/special_mode_use_case'
import { commonTexts } from '../../kernel/common_texts'
import { Feedback } from '../../kernel/feedback'
import { defineRoute } from '../../kernel/route'
import { Router } from '../../kernel/router'
import type { DependencyGetter } from '../../kernel/scope'

const supportChatRoute = defineRoute('/home/support-chat', () => import('./support_chat_page'))

/** Opens the support chat. In demo mode, a message says that it isn't available. */
export function openSupportChat(get: DependencyGetter): void {
  if (get(SpecialModeUseCase).mode.value === 'demo') {
    get(Feedback).showMessage(commonTexts.notSupportedInDemoModeError)
  } else void get(Router).push(supportChatRoute)
}
