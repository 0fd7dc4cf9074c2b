import { defineTexts } from '../../kernel/texts'

// Separate from the other texts about plans, so that the list of cameras doesn't have to load all of them.
export const planButtonTexts = defineTexts({
  planActions: {
    subscribe: 'Choose a plan',
    reactivateSuspended: 'Start again',
    renew: 'Cancel the pause',
    pay: 'Pay the bill',
    upgrade: 'Get a larger plan',
  },
  /** Text of the button if the plan will pause and can't be renewed, because it isn't sold anymore. */
  changePlan: 'Change the plan',
  planActionOf: (action: string, device: string) => `${action} for ${device}`,
})
