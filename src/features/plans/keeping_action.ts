/** It isn't sold any more. */
const formerPlan = 'Mossle Unlimited'

/** How to keep a plan that is about to end: the former one gives way to what has taken its place. */
export const keepingAction = (planName: string | undefined): 'renew' | 'upgrade' =>
  planName === formerPlan ? 'upgrade' : 'renew'
