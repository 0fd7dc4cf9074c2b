import { type EntryStep, prepareEntryPage } from '../../domain/home/entry_step'
import { afterWizardBannerRoute } from './troubleshooting_routes'

export const entryStep: EntryStep = {
  place: 'question',
  find: async (get, from) =>
    from === 'showAfterWizardBannerPage' ? prepareEntryPage(get, afterWizardBannerRoute, undefined) : undefined,
}
