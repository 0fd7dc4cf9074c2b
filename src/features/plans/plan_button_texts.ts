import { defineTexts } from '../../kernel/texts'

// Separate from the other texts about plans, because these are loaded with the list of cameras.
export const planButtonTexts = defineTexts({
  planActions: {
    subscribe: 'Choose a plan',
    reactivateSuspended: 'Start again',
    renew: 'Cancel the pause',
    pay: 'Pay the bill',
    upgrade: 'Get more photos',
  },
  /** For a plan that will pause and isn’t sold anymore. */
  changePlan: 'Change the plan',
  planActionOf: (action: string, device: string) => `${action} for ${device}`,
})
