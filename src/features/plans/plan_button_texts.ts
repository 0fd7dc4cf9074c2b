import { defineTexts } from '../../kernel/texts'

// Apart from all else about plans: these come with the list of cameras.
export const planButtonTexts = defineTexts({
  planActions: {
    subscribe: 'Choose a plan',
    reactivateSuspended: 'Start again',
    renew: 'Cancel the pause',
    pay: 'Pay the bill',
    upgrade: 'Get more photos',
  },
  /** Of a plan that pauses and isn’t sold anymore. */
  changePlan: 'Change the plan',
  planActionOf: (action: string, device: string) => `${action} for ${device}`,
})
