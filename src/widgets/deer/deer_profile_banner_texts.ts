import { defineTexts } from '../../kernel/texts'

export const deerProfileBannerTexts = defineTexts({
  title: 'Deer profiles',
  bannerSubtitle: 'The bucks you follow',
})
