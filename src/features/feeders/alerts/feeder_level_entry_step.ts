/*
 * Refreshes the events, then looks for due hopper alerts. Monitoring starts at once if there are
 * none, otherwise only after the returned function has shown them.
 */
import { BreadCrumbProvider } from '../../../domain/devices/bread_crumb_provider'
import type { EntryStep } from '../../../domain/home/entry_step'
import { FeederDialogUseCase } from './feeder_dialog_use_case'

export const entryStep: EntryStep = {
  place: 'runningOut',
  async find(get) {
    await get(BreadCrumbProvider).refresh()
    const alerts = get(FeederDialogUseCase)
    const showAlerts = await alerts.findDueAlerts()
    if (!showAlerts) alerts.start()
    return showAlerts && (() => showAlerts().then(() => alerts.start()))
  },
}
