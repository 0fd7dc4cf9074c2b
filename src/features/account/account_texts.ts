import { defineTexts } from '../../kernel/texts'

export const accountTexts = defineTexts({
  accountTitle: 'Account',
  accountLogOut: 'Log out',
  accountLogOutDialog: 'Your cameras stay as they are. What this phone has stored of them is removed.',
  about: 'About',
  aboutAppName: 'Quarrow Cam',
  aboutApplicationLegalese: (year: number) => `© ${year} Quarrow`,
})
