import { defineTexts } from '../../../kernel/texts'

export const weatherBannerTexts = defineTexts({
  weatherBannerTitle: 'Weather on your map',
  weatherBannerMessage: 'See rain, snow and temperature over your cameras. Open the map and tap “Layers”.',
  weatherBannerPlan: 'It comes with every plan.',
  actionAcknowledge: 'Got it',
})
