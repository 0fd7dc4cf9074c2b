import { inHome } from '../../kernel/scope'
import type { PlanCardModel } from '../../models/plans/plan_card'

/** What a user does on the way to a plan. */
export type PlanStep =
  | 'Back'
  /** A plan chosen among those by the month or by the year; and their tab opened. */
  | `${'Monthly' | 'Yearly'}${'' | ' Tab'}`
  | `${'Monthly' | 'Yearly'}_Information${'' | '_Close' | '_Cancel'}`
  | 'Next'
  /** Live view taken or left. */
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
  /** What the user does about a card that was refused. */
  | `Failed_${'Try Again' | 'Update Card'}`
  | 'Completed'
  /** Before the choice, for who is about to leave the unlimited plan. */
  | 'Keep This Plan'
  | `Continue to Switch${'' | '_Back'}`

/** From the question whether to add a card to what the form has made of it. */
export type CardStep = 'asked' | 'agreed' | 'declined' | 'Back' | 'Cancel' | 'Success' | 'Failed'

export interface PlanChoice {
  readonly card?: PlanCardModel | undefined
  readonly hasLiveView?: boolean
  /** A paused plan is started again. */
  readonly isResumed?: boolean
  /** Whether the promo code that was applied counts. */
  readonly isCodeAccepted?: boolean | undefined
}

/** Reports steps in words of its own. Each answer says whether that was all there is to report. */
export interface PurchaseReporter {
  reportStep(step: PlanStep, choice: PlanChoice): boolean
  reportCard(step: CardStep, isNew: boolean): boolean
}

/** Who has a plan bought as a part of something bigger may report that in words of their own. */
export class PurchaseReports {
  static readonly provided = inHome(() => new PurchaseReports())

  #reporters: readonly PurchaseReporter[] = []

  /** Where one begins within another, the outer one goes on. */
  get reporter(): PurchaseReporter | undefined {
    return this.#reporters[0]
  }

  /** Until what it gives is disposed. */
  leaveTo(reporter: PurchaseReporter): { dispose(): void } {
    this.#reporters = [...this.#reporters, reporter]
    return {
      dispose: () => {
        this.#reporters = this.#reporters.filter(each => each !== reporter)
      },
    }
  }
}
