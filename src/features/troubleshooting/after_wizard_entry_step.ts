import { type EntryStep, pageOpening } from '../../domain/home/entry_step'
import { afterWizardBannerRoute } from './troubleshooting_routes'

export const entryStep: EntryStep = {
  place: 'question',
  find: async (get, from) =>
    from === 'showAfterWizardBannerPage' ? pageOpening(get, afterWizardBannerRoute, undefined) : undefined,
}
