import { defineTexts } from '../../kernel/texts'

export const signInTexts = defineTexts({
  launchHint: 'See what your trail cameras saw',
})
