import type { ApiCallOutcomeCheck } from '../../../cloud/api_call'
import { applyPromoCodes, validatePromoCode } from '../../../cloud/api_calls/promo_codes'
import { CloudProvider } from '../../../cloud/cloud_provider'
import { AnalyticsUseCase } from '../../../diagnostics/analytics_use_case'
import { DevicePlansStore } from '../../../domain/plans/device_plans'
import { getPromoCodeErrorCode } from '../../../domain/plans/plan_errors'
import { commonTexts } from '../../../kernel/common_texts'
import { AppFailure } from '../../../kernel/failure'
import { Feedback } from '../../../kernel/feedback'
import { preloadPage } from '../../../kernel/route'
import { Router } from '../../../kernel/router'
import type { DependencyGetter } from '../../../kernel/scope'
import type { PromoCodeModel } from '../../../models/plans/promo_code_model'
import { ConfirmationDialog, NoticeDialog } from '../../../widgets/frames/confirmation_dialog'
import { type PromoCodeFlowPageArgs, promoCodeResultRoute } from '../plans_routes'
import { plansTexts as texts } from '../plans_texts'
import { PromoCodeDialog } from '../receipt/promo_code_dialog'

const dependenciesOf = (get: DependencyGetter) => ({
  cloud: get(CloudProvider),
  plans: get(DevicePlansStore),
  feedback: get(Feedback),
  router: get(Router),
  analytics: get(AnalyticsUseCase),
})

/** Redeems a promo code for a device's current plan: the user enters it, the server checks it, the user confirms. */
export class PromoCodeFlowBloc {
  static readonly make = (args: PromoCodeFlowPageArgs, close: () => void) => (get: DependencyGetter) =>
    new PromoCodeFlowBloc(dependenciesOf(get), args, close)

  /**
   * Whether an earlier attempt got no response, so that it's unknown whether the code was redeemed. If the server then
   * says that the code is already used, the earlier attempt was successful.
   */
  #mayBeRedeemed = false

  constructor(
    private readonly services: ReturnType<typeof dependenciesOf>,
    private readonly args: PromoCodeFlowPageArgs,
    private readonly close: () => void,
  ) {}

  begin(): void {
    void this.#run().finally(this.close)
  }

  dispose(): void {}

  async #run(): Promise<void> {
    const { camera, plan } = this.args
    const { basicSubscriptionId: planId, duration } = plan.cameraPlan ?? {}
    if (planId === undefined || duration === undefined) return
    preloadPage(promoCodeResultRoute)
    const { feedback } = this.services
    if (this.services.cloud.isDemoMode) {
      return feedback.showMessage(commonTexts.notSupportedInDemoModeError, { type: 'info' })
    }
    const track = (step: string) => this.services.analytics.track(`Profile_Plan_Device_Redeem Promo Code_${step}`)
    const validate = (code: string) => {
      track('Apply')
      return this.services.cloud.send(validatePromoCode({ code, planId, duration }, camera.id))
    }
    const entered = await feedback.dialog(PromoCodeDialog, { validate }, { closesOnOutsideTap: false })
    if (!entered) return track('Cancel')
    const isForLaterCharge = 'later' in entered
    const code = isForLaterCharge ? entered.later : (entered.code.code ?? '')
    const benefit = isForLaterCharge ? texts.codeCounts(code) : benefitOf(entered.code)
    const wasRedeemed: ApiCallOutcomeCheck = ask =>
      ask(validatePromoCode({ code, planId, duration }, camera.id)).then(
        () => false,
        error => {
          if (getPromoCodeErrorCode(error) === 'alreadyActivated') return true
          throw error
        },
      )
    const question = { title: texts.redeemQuestion(camera.name), message: benefit, action: texts.actionRedeem }
    const askToRedeem = async () =>
      (await feedback.dialog(ConfirmationDialog, question, { closesOnOutsideTap: false })) === true
    // If redeeming the code fails, ask for confirmation again, so that the user can retry without typing the code
    // again.
    for (let mayRedeem = isForLaterCharge || (await askToRedeem()); mayRedeem; mayRedeem = await askToRedeem()) {
      if (await this.#redeem(code, benefit, isForLaterCharge ? undefined : wasRedeemed)) return
    }
  }

  /**
   * Redeems the code. Resolves to true if there is nothing left to do, because the code is redeemed or the user has
   * stopped waiting.
   */
  async #redeem(code: string, benefit: string, wasRedeemed: ApiCallOutcomeCheck | undefined): Promise<boolean> {
    const { id } = this.args.camera
    const { feedback, plans } = this.services
    const redeem = async (): Promise<'now' | 'later'> => {
      try {
        await plans.change(id, applyPromoCodes(id, [code], wasRedeemed))
        return 'now'
      } catch (error) {
        const reason = getPromoCodeErrorCode(error)
        if (reason === 'delayedApplying') return 'later'
        if (reason === 'alreadyActivated' && this.#mayBeRedeemed) return 'now'
        this.#mayBeRedeemed ||= AppFailure.from(error).kind === 'unclear'
        throw error
      }
    }
    const resultMessages = { done: texts.redeemed(code), failed: texts.codeNotRedeemed }
    try {
      const applied = await feedback.whileLoading(redeem(), undefined, resultMessages)
      if (applied === 'later') await feedback.dialog(NoticeDialog, texts.promoCodeLater)
      else await this.services.router.push(promoCodeResultRoute, { ...this.args, benefit })
      return true
    } catch (error) {
      const reason = getPromoCodeErrorCode(error)
      const isRefused = reason !== undefined && reason !== 'delayedApplying'
      feedback.showFailure(error, isRefused ? texts.promoCodeError[reason] : texts.codeNotRedeemed)
      return AppFailure.from(error).kind === 'cancelled'
    }
  }
}

function benefitOf({ code = '', benefit: { benefitType, measure, value } }: PromoCodeModel): string {
  if (measure === 'months') return texts.codeGives(code, texts.freeMonths(Math.trunc(value)))
  return benefitType === 'percentageDiscount' ? texts.codeGives(code, texts.percentOff(value)) : texts.codeCounts(code)
}
