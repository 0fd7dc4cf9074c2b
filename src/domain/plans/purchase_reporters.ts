import { provideWhileSignedIn } from '../../kernel/scope'
import type { PlanCardModel } from '../../models/plans/plan_card'

export type PlanPurchaseAnalyticsStep =
  | 'Back'
  /** A plan was chosen, or the tab with the plans of a billing period was opened. */
  | `${'Monthly' | 'Yearly'}${'' | ' Tab'}`
  | `${'Monthly' | 'Yearly'}_Information${'' | '_Close' | '_Cancel'}`
  | 'Next'
  /** Live view was added or skipped. */
  | 'Offer'
  | `Next_Billing Adjustment${'' | '_Ok'}`
  | 'Try Again'
  | `Upgrade Inprogress${'' | '_Cancel'}`
  | `Load Receipt Error_${'Cancel' | 'Try Again'}`
  | 'Cancel'
  | 'Confirm'
  | `Promocode${'' | '_Apply' | '_Cancel' | '_Success' | '_Failed' | '_Remove'}`
  | 'Success'
  | 'Failed'
  /** The user's choice after their card was refused. */
  | `Failed_${'Try Again' | 'Update Card'}`
  | 'Completed'
  /** Choices of a user who is about to leave the unlimited plan. */
  | 'Keep This Plan'
  | `Continue to Switch${'' | '_Back'}`

/** Steps of adding a payment card: the app's question, the user's answer, and the result of the form. */
export type AddPaymentCardAnalyticsStep = 'asked' | 'agreed' | 'declined' | 'Back' | 'Cancel' | 'Success' | 'Failed'

export interface PlanPurchaseForAnalytics {
  readonly card?: PlanCardModel | undefined
  readonly hasLiveView?: boolean
  /** Whether a paused plan is resumed. */
  readonly isResumed?: boolean
  /** Whether the promo code that the user entered is valid. */
  readonly isCodeAccepted?: boolean | undefined
}

/**
 * Sends special analytics events for a purchase that is part of another task, such as adding a device. The methods
 * return true if the usual purchase event shouldn't be sent.
 */
export interface PurchaseDuringSetupReporter {
  reportStep(step: PlanPurchaseAnalyticsStep, choice: PlanPurchaseForAnalytics): boolean
  reportCard(step: AddPaymentCardAnalyticsStep, isNew: boolean): boolean
}

/** Lets a flow such as onboarding send its own analytics events when the user buys a plan. */
export class PurchaseAnalyticsReporterRegistry {
  static readonly provided = provideWhileSignedIn(() => new PurchaseAnalyticsReporterRegistry())

  #reporters: readonly PurchaseDuringSetupReporter[] = []

  /** The reporter that currently tracks purchases. If a flow opens another flow, the first reporter tracks both. */
  get reporter(): PurchaseDuringSetupReporter | undefined {
    return this.#reporters[0]
  }

  /** Uses the reporter until the returned object is disposed. */
  register(reporter: PurchaseDuringSetupReporter): { dispose(): void } {
    this.#reporters = [...this.#reporters, reporter]
    return {
      dispose: () => {
        this.#reporters = this.#reporters.filter(each => each !== reporter)
      },
    }
  }
}
