import { defineTexts } from '../../kernel/texts'

export const accountTexts = defineTexts({
  accountTitle: 'Account',
  accountLogOut: 'Log out',
  accountLogOutQuestion: 'Log out?',
  accountLogOutDialog: 'Your cameras keep working, and your photos stay in your account.',
  accountPlans: 'Plans',
  myGroupsTitle: 'My groups',
  galleryMenuDeletedMedia: 'Deleted photos',
  about: 'About',
  aboutLicenses: 'View licenses',
  aboutAppName: 'Quarrow Cam',
  aboutApplicationLegalese: (year: number) => `© ${year} Quarrow`,
})
