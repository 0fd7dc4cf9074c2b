import { defineTexts } from '../../../../kernel/texts'

export const mapWeatherFeatureAnnouncementTexts = defineTexts({
  weatherBannerTitle: 'Weather on your map',
  weatherBannerMessage: 'See rain, snow and temperature over your cameras. It comes with every plan.',
  weatherBannerWay: 'Tap this button on the map.',
  layers: 'Layers',
  actionAcknowledge: 'Got it',
})
