import { BreadCrumbProvider } from '../../../domain/devices/status_events/bread_crumb_provider'
import type { StartupPrompt } from '../../../domain/home/startup_prompt'
import { CameraSdIssueController } from './camera_sd_issue_controller'

export const startupPrompt: StartupPrompt = {
  place: 'hindrance',
  async find(get) {
    await get(BreadCrumbProvider).request.load()
    return get(CameraSdIssueController).findCurrentIssues()
  },
}
