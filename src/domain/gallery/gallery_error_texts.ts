import { defineTexts } from '../../kernel/texts'

export const galleryErrorTexts = defineTexts({
  galleryUpdateError: 'Your change wasn’t saved. Try again.',
  itemMissing: 'This photo or video is no longer there.',
  itemsMissing: 'These photos are no longer there.',
  galleryDeleteError: { photo: 'The photo wasn’t deleted. Try again.', video: 'The video wasn’t deleted. Try again.' },
})
