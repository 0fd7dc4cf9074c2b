import { defineTexts } from '../../kernel/texts'

export const videoConversionTexts = defineTexts({
  preparing: 'Loading the video',
  converting: (percent: number) => `Preparing the video: ${percent}%`,
  notPlayable: 'This phone can’t play the video. Share it to watch it elsewhere.',
  share: 'Share video',
})
