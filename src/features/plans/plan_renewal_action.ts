const discontinuedPlan = 'Mossle Unlimited'

/**
 * Returns how to continue a plan that is about to pause. A plan that isn't sold anymore can't be renewed, so the user
 * has to choose another one.
 */
export const getPlanRenewalAction = (planName: string | undefined): 'renew' | 'upgrade' =>
  planName === discontinuedPlan ? 'upgrade' : 'renew'
