import { defineTexts } from '../../../kernel/texts'

export const feedTypeTexts = defineTexts({
  crackedCorn: 'Cracked corn',
  wholeCorn: 'Whole corn',
  proteinPellets: 'Protein pellets',
  blend: 'Blend',
  undefined: 'Not known to this app',
})
