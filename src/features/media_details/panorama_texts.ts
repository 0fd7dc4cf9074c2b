import { defineTexts } from '../../kernel/texts'

export const panoramaTexts = defineTexts({
  lookAround: 'Look around',
  zone: (zone: number) => `Zone ${zone}`,
  tip: {
    panoramic180: 'Swipe to look from side to side.',
    panoramic360: 'Swipe to look around. It goes on in both directions.',
  },
  isProcessing: 'This part is still on its way.',
  refresh: 'Look again',
  notThereYet: 'It isn’t there yet. Look again in a while.',
})
