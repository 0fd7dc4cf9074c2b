import { preloadStartupPromptPage, type StartupPrompt } from '../../../domain/home/startup_prompt'
import { lowRemainingPhotosRoute } from '../cameras_routes'
import { LowRemainingPhotosUseCase } from '../low_remaining_photos_use_case'

export const startupPrompt: StartupPrompt = {
  place: 'runningOut',
  async find(get) {
    const low = await get(LowRemainingPhotosUseCase).next()
    return low && preloadStartupPromptPage(get, lowRemainingPhotosRoute, low)
  },
}
