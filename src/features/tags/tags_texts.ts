import { defineTexts } from '../../kernel/texts'

export const tagsTexts = defineTexts({
  tagsTitle: 'Add tags',
  tags: 'Tags',
  tagAdd: 'Add a tag',
  tagCurrent: 'New tags',
  tagsSelected: 'Selected',
  tagsChosenEmpty: 'Tap a tag to choose it.',
  noTags: 'No tagged photos',
  tagsCustom: 'Your tags',
  tagCommon: 'Animals',
  tagsCountReached: 'A photo can have up to 10 tags.',
  tagsFailed: 'Your tags didn’t load',
  actionAdd: 'Add tags',
  actionSave: 'Save',
  actionSetToDefault: 'Reset',
})
