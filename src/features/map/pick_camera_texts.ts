import { defineTexts } from '../../kernel/texts'

export const pickCameraTexts = defineTexts({
  title: 'Pick a camera',
  cameras: 'Cameras without a place',
  hint: 'They wait here together. Tap the one that you want to place.',
  choose: 'Choose',
})
