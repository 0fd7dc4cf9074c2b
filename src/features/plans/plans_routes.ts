import { route } from '../../kernel/route'

export interface AddCardPageArgs {
  /** The card that the new one takes the place of. */
  readonly cardId?: string | undefined
}

export type AddCardResult = 'success' | 'cancel'

/** The cloud's form for a payment card. Without a result the user has gone back. */
export const addCardRoute = route<AddCardPageArgs, AddCardResult>('/addCard', () => import('./cards/add_card_page'))
