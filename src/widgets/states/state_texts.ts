import { defineTexts } from '../../kernel/texts'

export const stateTexts = defineTexts({
  trackerErrorSubtitle: 'This didn’t load.',
  actionReload: 'Reload',
  oldData: 'You’re offline. This may be old.',
  close: 'Close message',
})
