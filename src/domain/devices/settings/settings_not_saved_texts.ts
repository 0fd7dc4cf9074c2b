import { defineTexts } from '../../../kernel/texts'

export const settingsNotSavedTexts = defineTexts({
  notSaved: (names: readonly string[]) =>
    `Your last change to ${names.join(', ')} didn’t go through. Check the settings.`,
})
