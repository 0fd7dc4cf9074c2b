import { defineTexts } from '../../kernel/texts'

export const deerTexts = defineTexts({
  title: 'Deer profiles',
  bannerSubtitle: 'The bucks you follow',
})
