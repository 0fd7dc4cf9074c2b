import { defineTexts } from '../../kernel/texts'

export const cameraPickerTexts = defineTexts({
  title: 'Choose a camera',
  cameras: 'Cameras without a location',
  hint: 'Tap the one you want to put on the map.',
  choose: 'Choose',
})
