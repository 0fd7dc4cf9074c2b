import { defineTexts } from '../../kernel/texts'

export const settingRowTexts = defineTexts({
  notSaved: 'Your change wasn’t saved. Try again.',
  notSavedOffline: 'You’re offline. Your change wasn’t saved.',
  on: 'On',
  off: 'Off',
  more: (name: string) => `More for ${name}`,
  less: 'Less',
  greater: 'More',
})
