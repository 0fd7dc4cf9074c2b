import type { LocalMessageModel } from '../../domain/messages/local_message_model'
import { defineRoute } from '../../kernel/route'

export const messageCenterRoute = defineRoute('/messageCenter', () => import('./message_center_page'))

export interface MessageDetailsArgs {
  readonly message: LocalMessageModel
}

export const messageDetailsRoute = defineRoute<MessageDetailsArgs>(
  '/messageCenterDetails',
  () => import('./message_center_details_page'),
)
