import { defineTexts } from '../../../kernel/texts'

export const settingsImportTexts = defineTexts({
  title: 'Copy settings',
  intro: 'Copy the settings of a camera you’re happy with.',
  failed: 'Your cameras didn’t load',
  none: 'No other camera has settings to copy',
  noneHint: 'You can copy from cameras that you can edit and that have an active plan.',
  question: (name: string) => `Copy from ${name}?`,
  nothing: 'These two have no setting in common.',
  action: 'Copy',
  importing: 'Copying the settings',
  done: (name: string) => `Settings copied from ${name}. The camera gets them at its next sync.`,
  notImported: 'The settings weren’t copied. Try again.',
  card: 'Settings',
  cardHint: 'Set it like another camera, or leave it as it is.',
  cardDone: 'Copied from another camera.',
  reset: 'Reset',
  resetDone: 'Settings reset. The camera gets them at its next sync.',
  undo: 'Undo',
  undone: 'The camera keeps the settings it had.',
  notReset: 'The settings weren’t reset. Try again.',
})
