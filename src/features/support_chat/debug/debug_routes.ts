import { defineRoute } from '../../../kernel/route'

export const chatDebugRoute = defineRoute('/support_chat_debug', () => import('./debug_panel_page'))
export const chatComponentPreviewRoute = defineRoute<string>(
  '/support_chat_preview',
  () => import('./chat_component_preview_page'),
)
