import type { LocalMessageModel } from '../../domain/messages/local_message_model'
import { defineRoute } from '../../kernel/route'

export const messageCenterRoute = defineRoute('/messageCenter', () => import('./message_center_page'))

export interface MessageDetailsArgument {
  readonly message: LocalMessageModel
}

export const messageDetailsRoute = defineRoute<MessageDetailsArgument>(
  '/messageCenterDetails',
  () => import('./message_center_details_page'),
)
