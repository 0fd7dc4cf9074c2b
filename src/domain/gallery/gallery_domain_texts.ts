import { defineTexts } from '../../kernel/texts'

export const galleryDomainTexts = defineTexts({
  galleryUpdateError: 'Your change wasn’t saved. Try again.',
  galleryDeleteError: 'The photo wasn’t deleted. Try again.',
})
