import { defineTexts } from '../../kernel/texts'

export const panoramaTexts = defineTexts({
  lookAround: 'Look around',
  zone: (zone: number) => `Zone ${zone}`,
  tip: {
    panoramic180: 'Swipe to look from side to side.',
    panoramic360: 'Swipe to look all the way around.',
  },
  isProcessing: 'This part is still on its way.',
  refresh: 'Check again',
  notThereYet: 'It isn’t there yet. Check again in a while.',
})
