import { defineTexts } from '../../kernel/texts'

export const pickCameraTexts = defineTexts({
  title: 'Cameras without a place',
  hint: 'They wait here together. Tap the one that you want to place.',
  choose: 'Choose',
})
