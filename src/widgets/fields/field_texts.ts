import { defineTexts } from '../../kernel/texts'

export const fieldTexts = defineTexts({
  phoneNumber: 'Phone number',
  country: (name: string) => `Country: ${name}`,
  chooseCountry: 'Choose your country',
  search: 'Search',
  noCountry: 'No country has this name or code.',
  validatorNonEmpty: 'Enter your phone number.',
  validatorNonValidPhone: 'This number doesn’t fit the country. Check both.',
  showPassword: 'Show password',
  hidePassword: 'Hide password',
  add: 'Add',
  suggestions: 'Suggestions',
  showMore: 'Show more',
  showLess: 'Show less',
})
