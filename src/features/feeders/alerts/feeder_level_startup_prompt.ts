/*
 * Loads the events that the search for due hopper alerts relies on. Monitoring starts after any
 * found alerts were shown, so it can't open the same ones meanwhile.
 */
import { BreadCrumbProvider } from '../../../domain/devices/status_events/bread_crumb_provider'
import type { StartupPrompt } from '../../../domain/home/startup_prompt'
import { FeederDialogUseCase } from './feeder_dialog_use_case'

export const startupPrompt: StartupPrompt = {
  place: 'runningOut',
  async find(get) {
    await get(BreadCrumbProvider).request.load()
    const alerts = get(FeederDialogUseCase)
    const showAlerts = await alerts.findDueAlerts()
    if (!showAlerts) alerts.start()
    return showAlerts && (() => showAlerts().then(() => alerts.start()))
  },
}
