import { defineTexts } from '../../kernel/texts'

export const devicesTexts = defineTexts({
  refreshError: 'Your cameras couldn’t be updated. Pull down to try again.',
  ungrouped: 'In no group',
})
