import { BreadCrumbProvider } from '../../../domain/devices/bread_crumb_provider'
import type { EntryStep } from '../../../domain/home/entry_step'
import { CameraSdIssueController } from './camera_sd_issue_controller'

export const entryStep: EntryStep = {
  place: 'hindrance',
  async find(get) {
    await get(BreadCrumbProvider).refresh()
    return get(CameraSdIssueController).findCurrentIssues()
  },
}
