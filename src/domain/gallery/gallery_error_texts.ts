import { defineTexts } from '../../kernel/texts'

export const galleryErrorTexts = defineTexts({
  galleryUpdateError: 'Your change wasn’t saved. Try again.',
  photoMissing: 'This photo is no longer there.',
  galleryDeleteError: 'The photo wasn’t deleted. Try again.',
})
