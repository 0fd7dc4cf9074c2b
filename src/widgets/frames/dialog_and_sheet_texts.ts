import { defineTexts } from '../../kernel/texts'

export const dialogAndSheetTexts = defineTexts({
  actionSave: 'Save',
  selectAll: 'Select all',
  skipList: 'Skip the list',
  makeLarger: 'Show the whole sheet',
  makeSmaller: 'Show less of the sheet',
  unsavedTitle: 'Save your changes?',
  unsavedMessage: 'They’ll be lost if you leave without saving.',
  actionLeaveWoSaving: 'Discard',
  pageOf: (page: number, count: number) => `Page ${page} of ${count}`,
})
