import { defineTexts } from '../../kernel/texts'

export const fieldTexts = defineTexts({
  phoneNumber: 'Phone number',
  country: (name: string) => `Country: ${name}`,
  chooseCountry: 'Choose your country',
  search: 'Search',
  noCountry: 'Nothing found. Try the English name, or a code such as +49.',
  validatorNonEmpty: 'Enter your phone number.',
  validatorNonValidPhone: 'This number doesn’t fit the country. Check both.',
  showPassword: 'Show password',
  hidePassword: 'Hide password',
  add: 'Add',
  suggestions: 'Suggestions',
  showMore: 'Show more',
  showLess: 'Show less',
})
