import { defineTexts } from '../../kernel/texts'

export const outdatedDataTexts = defineTexts({
  oldData: 'You’re offline. This may be old.',
})
