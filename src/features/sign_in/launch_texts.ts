import { defineTexts } from '../../kernel/texts'

/** The texts of the launch page. Those of the other sign-in pages load later, so that the first page opens sooner. */
export const launchTexts = defineTexts({
  launchHint: 'See what your trail cameras saw',
  launchLogin: 'Log in',
  launchSignUp: 'Sign up',
  launchDemo: 'Try the demo',
})
