import { defineTexts } from '../../kernel/texts'

export const plansTexts = defineTexts({
  addCardTitle: 'Add card',
  replaceCardTitle: 'Replace card',
  cardFormTitle: 'Card details',
  cardFormFailed: 'The card wasn’t added',
  cardFormFailedHint: 'Check its details, or try another card.',
  savingCard: 'Saving your card…',
})
