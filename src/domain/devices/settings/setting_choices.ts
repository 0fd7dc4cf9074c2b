import type { Model } from '../../../models/camera/camera_type'
import { deviceModelOf } from '../../../models/camera/device_models'
import type { SettingDevice } from './settings'
import { type PhotoResolution, Sensitivity, type SettingsModel } from './settings_model'

const largePhotos: readonly (PhotoResolution | undefined)[] = ['photo24mp', 'photo26mp', 'photo30mp', 'photo36mp']
const longestBurstOfLargePhotos = 3

/** How many photos in a row can be chosen, given how large each is. */
export function photoBurstOptions({ model, factory, settings }: SettingDevice): readonly number[] {
  const { photoBurst = [] } = factory.choices
  return isBurstCut(model, settings.photoResolution)
    ? photoBurst.filter(count => count <= longestBurstOfLargePhotos)
    : photoBurst
}

function isBurstCut(model: Model, photoResolution: PhotoResolution | undefined): boolean {
  const { burst } = deviceModelOf(model)
  if (burst === 'neverCut') return false
  return largePhotos.includes(photoResolution) || (burst === 'cutAt38Mp' && photoResolution === 'photo38mp')
}

/** A change with all that it makes necessary: some settings don't go together. */
export function withConsequences(change: SettingsModel, { model, settings, factory }: SettingDevice): SettingsModel {
  if (change.buckSpot && settings.falseTrigger === 'lite') return { ...change, falseTrigger: 'smart' }
  if (change.falseTrigger === 'lite' && settings.buckSpot) return { ...change, buckSpot: false }
  const isTooLong = (settings.photoBurst ?? 0) > longestBurstOfLargePhotos && isBurstCut(model, change.photoResolution)
  return isTooLong ? { ...change, photoBurst: factory.defaults.photoBurst } : change
}

/** A camera whose kind the app doesn't know in detail shows by what it is set to whether it knows more than two. */
export function sensitivityOptions({ factory, settings }: SettingDevice): readonly Sensitivity[] {
  const ends: readonly Sensitivity[] = ['low', 'high']
  const isOneOfTwo = settings.sensitivity === undefined || ends.includes(settings.sensitivity)
  const levels = Sensitivity.members.filter(each => each !== 'undefined' && !ends.includes(each))
  return factory.choices.sensitivity ?? (isOneOfTwo ? ends : levels)
}

/** From 1 to 10; some cameras know only the two ends. */
export function sensitivityLevel(sensitivity: Sensitivity | undefined): number | undefined {
  if (sensitivity === undefined || sensitivity === 'undefined') return undefined
  if (sensitivity === 'low') return 1
  return sensitivity === 'high' ? 10 : Number(Sensitivity.toWire(sensitivity))
}

/** Each device gets the words that it knows. */
export const sensitivityAt = (level: number, choices: readonly Sensitivity[]): Sensitivity =>
  choices.find(each => sensitivityLevel(each) === level) ?? Sensitivity.fromWire(String(level)) ?? 'undefined'

/** In pounds. */
export const hopperSizes: readonly number[] = [
  ...Array.from({ length: 9 }, (_, index) => 100 + 25 * index),
  ...Array.from({ length: 19 }, (_, index) => 350 + 50 * index),
]
