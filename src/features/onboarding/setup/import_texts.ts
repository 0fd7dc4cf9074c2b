import { defineTexts } from '../../../kernel/texts'

export const importTexts = defineTexts({
  title: 'Copy settings',
  intro: 'Take over the settings of a camera that you are happy with.',
  failed: 'Your cameras didn’t load',
  none: 'No other camera has settings to copy',
  noneHint: 'It takes one of your own cameras with a plan.',
  question: (name: string) => `Copy from ${name}?`,
  nothing: 'These two have no setting in common.',
  action: 'Copy',
  importing: 'Copying the settings',
  done: (name: string) => `Set like ${name}. The camera takes it over when it next calls.`,
  notImported: 'The settings weren’t copied. Try again.',
  card: 'Settings',
  cardHint: 'Set it like another camera, or leave it as it is.',
  cardDone: 'Copied from another camera.',
  reset: 'Back to the maker’s settings',
  resetDone: 'The camera goes back to the maker’s settings.',
  undo: 'Undo',
  undone: 'The camera keeps the settings that it had.',
  notReset: 'The settings are as they were. Try again.',
})
