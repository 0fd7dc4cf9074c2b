import { defineTexts } from '../../kernel/texts'

export const panoramaTexts = defineTexts({
  lookAround: 'Look around',
  zone: (zone: number) => `Zone ${zone}`,
  openPage: { panoramic180: 'Open the 180° photo', panoramic360: 'Open the 360° photo' },
  tip: {
    panoramic180: 'Swipe to look from side to side.',
    panoramic360: 'Swipe to look around. It goes on in both directions.',
  },
  isProcessing: 'This part is still on its way.',
  refresh: 'Look again',
})
