import { defineTexts } from '../../kernel/texts'

export const placingTexts = defineTexts({
  title: 'Forecast',
  welcomeTitle: 'Know when to go',
  welcomeMessage:
    'For each of your cameras: how much the deer will move this morning and evening, and in the next three days.',
  start: 'Get started',
  reasonTitle: 'Where do your cameras stand?',
  reasonTitleOfOne: (name: string) => `Where does ${name} stand?`,
  reasonMessage: 'Deer move with the weather and the light of a place. The forecast needs to know it.',
  place: 'Place a camera',
  placeOne: 'Place it',
  listTitle: 'Camera places',
  listMessage: 'Which camera do you want a forecast for? You’ll put it on the map next.',
  showMap: 'Show on a map',
  placing: (name: string) => `Placing ${name}`,
  alignTitle: 'Camera direction',
  alignFront: 'Stand before your camera. Hold the phone upright until the camera fits the outline.',
  alignBack: 'Stand behind your camera. Look with the phone where the camera looks.',
  measure: 'Take direction',
  cannotFront: 'I can’t stand there',
  byHand: 'Set it on the map',
  noCompass: 'This phone’s compass doesn’t answer. Set the direction on the map.',
})
