import { defineTexts } from '../../kernel/texts'

export const cameraLocationSetupTexts = defineTexts({
  title: 'Forecast',
  welcomeTitle: 'Know when to go',
  welcomeMessage:
    'For each of your cameras: how much the deer will move this morning and evening, and over the next three days.',
  start: 'Get started',
  reasonTitle: 'Where are your cameras?',
  reasonTitleOfOne: (name: string) => `Where is ${name}?`,
  reasonMessage: 'Deer move with the weather and the light. The forecast needs to know where.',
  place: 'Set a location',
  placeOne: 'Set its location',
  listTitle: 'Camera locations',
  listMessage: 'Which camera do you want a forecast for? You’ll put it on the map next.',
  showMap: 'Show on a map',
  placing: (name: string) => `Location of ${name}`,
  alignTitle: 'Camera direction',
  alignFront: 'Stand in front of your camera. Hold the phone upright until the camera fits the outline.',
  alignBack: 'Stand behind your camera. Point the phone the way the camera faces.',
  measure: 'Measure direction',
  cannotFront: 'I can’t stand there',
  byHand: 'Set it on the map',
  noCompass: 'This phone’s compass isn’t working. Set the direction on the map.',
})
