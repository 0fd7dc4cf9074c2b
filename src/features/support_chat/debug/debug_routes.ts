import { route } from '../../../kernel/route'

export const chatDebugRoute = route('/support_chat_debug', () => import('./debug_panel_page'))
export const chatPreviewRoute = route<string>('/support_chat_preview', () => import('./preview_page'))
