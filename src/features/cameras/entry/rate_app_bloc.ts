import { CloudProvider } from '../../../cloud/cloud_provider'
import { getActiveChangedEvents } from '../../../cloud/operations/devices'
import { sendUserFeedback, type UserAction } from '../../../cloud/operations/user_feedback'
import { AppLogger } from '../../../diagnostics/app_logger'
import { AppFailure } from '../../../kernel/failure'
import { Feedback } from '../../../kernel/feedback'
import { Router } from '../../../kernel/router'
import { inHome } from '../../../kernel/scope'
import { settings } from '../../../kernel/settings'
import { openLink } from '../../../platform/links'
import { feedbackRoute } from '../cameras_routes'
import type { RateAppAnswer } from './rate_app_dialog'
import { rateAppTexts as texts } from './rate_app_texts'

/** Asks the user to rate the app when the cloud finds it is time, and tells the cloud how they answered. */
export class RateAppBloc {
  static readonly provided = inHome(get => new RateAppBloc(get(CloudProvider), get(Router), get(Feedback)))

  constructor(
    private readonly cloud: Pick<CloudProvider, 'send'>,
    private readonly router: Pick<Router, 'push'>,
    private readonly feedback: Pick<Feedback, 'dialog' | 'showMessage'>,
  ) {}

  /** What asks the user, if it is time for that. It ends when they have answered, whatever they say. */
  async whenDue(): Promise<(() => Promise<void>) | undefined> {
    const active = await this.cloud.send(getActiveChangedEvents())
    if (!active.some(({ events }) => events.includes('feedbackRequired'))) return undefined
    const { RateAppDialog } = await import('./rate_app_dialog')
    return async () => this.#follow(await this.feedback.dialog(RateAppDialog, undefined, { closesOnTapBeside: false }))
  }

  /** Fails when the cloud hasn't got it. */
  async leaveFeedback(text: string): Promise<void> {
    try {
      await this.cloud.send(sendUserFeedback('leaveFeedback', text))
    } catch (error) {
      // It has heard of it already, from another phone.
      if (AppFailure.from(error).code !== 'UserFeedbackNotExpected') throw error
    }
  }

  async #follow(answer: RateAppAnswer | undefined): Promise<void> {
    if (answer === 'rate') {
      openLink(settings.storeWebUrl)
      return this.#report('rateInStore')
    }
    if (answer !== 'feedback' || !(await this.router.push(feedbackRoute))) return this.#report('postpone')
    this.feedback.showMessage(texts.sendFeedbackSuccess, { type: 'successful' })
  }

  /** Nobody has to wait for it, or hear that it didn't arrive: then the cloud asks again. */
  async #report(action: UserAction): Promise<void> {
    try {
      await this.cloud.send(sendUserFeedback(action))
    } catch (error) {
      AppLogger.d(`The answer to the question for a rating didn't arrive: ${error}`)
    }
  }
}
