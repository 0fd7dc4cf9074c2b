import { defineTexts } from '../../../kernel/texts'

export const receivedMapObjectTexts = defineTexts({
  copied: 'It’s yours now',
  copiedWithoutPhotos: 'It’s yours now, but photos are missing.',
  notCopied: 'The copy wasn’t saved. Try again.',
  sameObject: {
    title: 'You already have this',
    message: 'Yours is in the same spot. Put the copy elsewhere to keep both.',
    action: 'Move the copy',
  },
  sameSoil: { title: 'You already have this', message: 'Soils can’t be moved.', action: 'OK' },
  carryTip: 'Move the map until the copy is where it belongs',
  placeHere: 'Place it here',
  markerDisabled: 'This app doesn’t show markers at the moment.',
  toolsDisabled: 'This app doesn’t show lines and areas at the moment.',
  linkFailed: 'This link doesn’t work anymore, or the signal is bad. Try again, or ask for a new link.',
})
