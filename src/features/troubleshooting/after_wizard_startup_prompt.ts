import { prepareStartupPage, type StartupPrompt } from '../../domain/home/startup_prompt'
import { afterWizardBannerRoute } from './troubleshooting_routes'

export const startupPrompt: StartupPrompt = {
  place: 'question',
  find: async (get, from) =>
    from === 'showAfterWizardBannerPage' ? prepareStartupPage(get, afterWizardBannerRoute, undefined) : undefined,
}
