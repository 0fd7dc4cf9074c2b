import { defineTexts } from '../../kernel/texts'

export const photoOrVideoRequestProgressTexts = defineTexts({
  sending: 'Sending the request',
  camerasODActivating: 'Getting ready',
  camerasODWaiting: 'Waiting for the camera',
  camerasODUploading: 'On its way',
  camerasODReady: 'Just came in',
  camerasODTimeout: 'No answer',
})
