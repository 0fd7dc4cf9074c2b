import { type EntryStep, prepareEntryPage } from '../../../domain/home/entry_step'
import { photoLimitReachedRoute } from '../cameras_routes'
import { LowPhotosUseCase } from '../low_photos_use_case'

export const entryStep: EntryStep = {
  place: 'runningOut',
  async find(get) {
    const low = await get(LowPhotosUseCase).next()
    return low && prepareEntryPage(get, photoLimitReachedRoute, low)
  },
}
