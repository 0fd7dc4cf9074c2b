import { prepareStartupPage, type StartupPrompt } from '../../../domain/home/startup_prompt'
import { photoLimitReachedRoute } from '../cameras_routes'
import { LowPhotosUseCase } from '../low_photos_use_case'

export const startupPrompt: StartupPrompt = {
  place: 'runningOut',
  async find(get) {
    const low = await get(LowPhotosUseCase).next()
    return low && prepareStartupPage(get, photoLimitReachedRoute, low)
  },
}
