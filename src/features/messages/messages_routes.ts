import type { LocalMessageModel } from '../../domain/messages/local_message_model'
import { route } from '../../kernel/route'

export const messageCenterRoute = route('/messageCenter', () => import('./message_center_page'))

export interface MessageDetailsArgument {
  readonly message: LocalMessageModel
}

export const messageDetailsRoute = route<MessageDetailsArgument>(
  '/messageCenterDetails',
  () => import('./message_center_details_page'),
)
