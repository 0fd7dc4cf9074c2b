import { defineTexts } from '../../kernel/texts'

export const logOutTexts = defineTexts({
  accountLogOut: 'Log out',
  accountLogOutQuestion: 'Log out?',
  accountLogOutDialog: 'Your devices keep working, and your photos stay in your account.',
  accountLeaveDemo: 'You’ll leave the demo.',
  accountLogOutUnsent: 'Something you changed or wrote hasn’t been sent yet. If you log out now, it will be lost.',
  accountLogOutMaybeUnsent:
    'Something you changed or wrote may not have been sent yet. If you log out now, it could be lost.',
})
