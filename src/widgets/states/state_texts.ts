import { defineTexts } from '../../kernel/texts'

export const stateTexts = defineTexts({
  trackerErrorSubtitle: 'This didn’t load.',
  actionReload: 'Reload',
  close: 'Close message',
})
