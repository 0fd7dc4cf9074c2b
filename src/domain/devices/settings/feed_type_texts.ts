import { defineTexts } from '../../../kernel/texts'

/** Names of the kinds of feed. */
export const feedTypeTexts = defineTexts({
  crackedCorn: 'Cracked corn',
  wholeCorn: 'Whole corn',
  proteinPellets: 'Protein pellets',
  blend: 'Blend',
  undefined: 'Not known to this app',
})
