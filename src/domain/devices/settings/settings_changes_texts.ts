import { defineTexts } from '../../../kernel/texts'

export const settingsChangesTexts = defineTexts({
  notSaved: (names: readonly string[]) =>
    `Your last change to ${names.join(', ')} didn’t go through. Check the settings.`,
})
