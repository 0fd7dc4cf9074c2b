import { defineTexts } from '../../../kernel/texts'

/** What is in a hopper, for all who ask or tell. */
export const feedingTypeTexts = defineTexts({
  crackedCorn: 'Cracked corn',
  wholeCorn: 'Whole corn',
  proteinPellets: 'Protein pellets',
  blend: 'Blend',
  undefined: 'Not known to this app',
})
