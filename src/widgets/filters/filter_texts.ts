import { defineTexts } from '../../kernel/texts'

export const filterTexts = defineTexts({
  filterCustomLocation: 'Location',
  filterVideo: 'Videos',
  filterFavorite: 'Favorites',
  filterHq: 'HD',
  filter4K: '4K',
  filterOnDemand: 'On demand',
  filterAiDetection: 'Empty photos',
  from: (start: string) => `From ${start}`,
  until: (end: string) => `Until ${end}`,
  period: (start: string, end: string) => `${start} – ${end}`,

  filters: 'Filters',
  remove: (part: string) => `Remove the filter ${part}`,
  clearAll: 'Reset',
  bookmark: 'Save this filter',

  nameYourFilter: 'Name your filter',
  enterFilterName: 'Name',
  emptyFieldError: 'Enter a name.',
  invalidNameError: 'Use up to 25 letters.',
  filterNameAlreadyExist: 'You have a filter with this name.',
  limitReachedTitle: 'You have 15 filters',
  limitReachedMessage: 'The app can’t keep more. Delete one to save this one.',
  limitReachedAction: 'OK',
  saveError: 'Your filter wasn’t saved. Try again.',
})
