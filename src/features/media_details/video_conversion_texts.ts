import { defineTexts } from '../../kernel/texts'

export const videoConversionTexts = defineTexts({
  unknownKind: 'This phone can’t play the video as it is. The first conversion loads 30 MB.',
  convert: 'Convert video',
  preparing: 'Getting ready to convert',
  converting: (percent: number) => `Converting: ${percent}%`,
  failed: 'The video wasn’t converted. Try again.',
})
