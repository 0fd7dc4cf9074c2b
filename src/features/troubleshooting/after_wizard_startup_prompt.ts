import { prepareStartupPage, type StartupPrompt } from '../../domain/home/startup_prompt'
import { troubleshootingFeedbackRoute } from './troubleshooting_routes'

export const startupPrompt: StartupPrompt = {
  place: 'question',
  find: async (get, from) =>
    from === 'showAfterWizardBannerPage' ? prepareStartupPage(get, troubleshootingFeedbackRoute, undefined) : undefined,
}
