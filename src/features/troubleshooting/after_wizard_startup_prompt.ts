import { preloadStartupPromptPage, type StartupPrompt } from '../../domain/home/startup_prompt'
import { troubleshootingFeedbackRoute } from './troubleshooting_routes'

export const startupPrompt: StartupPrompt = {
  place: 'question',
  find: async (get, from) =>
    from === 'showAfterWizardBannerPage'
      ? preloadStartupPromptPage(get, troubleshootingFeedbackRoute, undefined)
      : undefined,
}
