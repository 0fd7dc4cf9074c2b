import { defineTexts } from '../../kernel/texts'

export const stateTexts = defineTexts({
  oldData: 'You’re offline. This may be old.',
})
