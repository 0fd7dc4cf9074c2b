import { use } from 'react'
import { Gatekeeper } from '../../diagnostics/gatekeeper'
import { SpecialModeUseCase } from '../../domain/session/special_mode_use_case'
import { commonTexts } from '../../kernel/common_texts'
import { Feedback } from '../../kernel/feedback'
import { ScopeContext, useInstance } from '../../kernel/page_context'
import { route } from '../../kernel/route'
import { Router } from '../../kernel/router'
import type { Get } from '../../kernel/scope'
import { useValue } from '../../kernel/state'

const supportChatRoute = route('/home/support-chat', () => import('./support_chat_page'))

export function openSupportChat(get: Get): void {
  const isDemo = get(SpecialModeUseCase).mode.value === 'demo'
  if (isDemo) get(Feedback).showMessage(commonTexts.notSupportedInDemoModeError)
  else void get(Router).push(supportChatRoute)
}

/** Opens the chat with the support. Nothing while it isn't offered. */
export function useSupportChat(): (() => void) | undefined {
  const scope = use(ScopeContext)
  const gatekeeper = useInstance(Gatekeeper)
  const isOffered = useValue(gatekeeper.told, () => gatekeeper.isOn('supportChatbot'))
  return isOffered && scope ? () => openSupportChat(scope.get) : undefined
}
