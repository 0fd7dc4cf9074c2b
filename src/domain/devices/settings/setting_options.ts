import { getDeviceModelProperties } from '../../../models/camera/device_models'
import type { Model } from '../../../models/camera/product_model_and_device_type'
import type { DeviceWithSettings } from './settings'
import { type PhotoResolution, Sensitivity, type SettingsModel } from './settings_model'

const largePhotos: readonly (PhotoResolution | undefined)[] = ['photo24mp', 'photo26mp', 'photo30mp', 'photo36mp']
const longestBurstOfLargePhotos = 3

/** The possible numbers of photos in a burst, given the photo resolution. */
export function photoBurstOptions({ model, factory, settings }: DeviceWithSettings): readonly number[] {
  const { photoBurst = [] } = factory.choices
  return isBurstLimited(model, settings.photoResolution)
    ? photoBurst.filter(count => count <= longestBurstOfLargePhotos)
    : photoBurst
}

function isBurstLimited(model: Model, photoResolution: PhotoResolution | undefined): boolean {
  const { burst } = getDeviceModelProperties(model)
  if (burst === 'neverCut') return false
  return largePhotos.includes(photoResolution) || (burst === 'cutAt38Mp' && photoResolution === 'photo38mp')
}

/**
 * Returns the user's change, together with changes to other settings whose values can't be combined with the new one.
 * For example, `buckSpot` doesn't work while `falseTrigger` is `lite`, so turning on `buckSpot` changes `lite` to
 * `smart`.
 */
export function resolveIncompatibleSettings(
  change: SettingsModel,
  { model, settings, factory }: DeviceWithSettings,
): SettingsModel {
  if (change.buckSpot && settings.falseTrigger === 'lite') return { ...change, falseTrigger: 'smart' }
  if (change.falseTrigger === 'lite' && settings.buckSpot) return { ...change, buckSpot: false }
  const isTooLong =
    (settings.photoBurst ?? 0) > longestBurstOfLargePhotos && isBurstLimited(model, change.photoResolution)
  return isTooLong ? { ...change, photoBurst: factory.defaults.photoBurst } : change
}

/**
 * The sensitivity levels that the user can choose. If the model's levels aren't known, the current value shows which
 * ones to offer: either `low` and `high`, or numbers.
 */
export function getMotionSensitivityOptions({ factory, settings }: DeviceWithSettings): readonly Sensitivity[] {
  const ends: readonly Sensitivity[] = ['low', 'high']
  const isOneOfTwo = settings.sensitivity === undefined || ends.includes(settings.sensitivity)
  const levels = Sensitivity.members.filter(each => each !== 'undefined' && !ends.includes(each))
  return factory.choices.sensitivity ?? (isOneOfTwo ? ends : levels)
}

/** The sensitivity as a number from 1 to 10. Some cameras only have `low` and `high`, which are 1 and 10. */
export function sensitivityLevel(sensitivity: Sensitivity | undefined): number | undefined {
  if (sensitivity === undefined || sensitivity === 'undefined') return undefined
  if (sensitivity === 'low') return 1
  return sensitivity === 'high' ? 10 : Number(Sensitivity.toWire(sensitivity))
}

/**
 * Converts a number from 1 to 10 to a value that the device accepts: some devices have `low` and `high` instead of
 * numbers.
 */
export const findMotionSensitivityOption = (level: number, choices: readonly Sensitivity[]): Sensitivity =>
  choices.find(each => sensitivityLevel(each) === level) ?? Sensitivity.fromWire(String(level)) ?? 'undefined'

/** The hopper capacities that the user can choose, in pounds. */
export const hopperSizes: readonly number[] = [
  ...Array.from({ length: 9 }, (_, index) => 100 + 25 * index),
  ...Array.from({ length: 19 }, (_, index) => 350 + 50 * index),
]
