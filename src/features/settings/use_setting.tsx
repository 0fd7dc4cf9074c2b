import { createContext, useContext } from 'react'
import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import type { ChangedDeviceDetails } from '../../domain/devices/device_details_change_use_case'
import type { CameraSettingsModel } from '../../domain/devices/settings/copy_to_other_cameras/multicam_use_case'
import { DeviceChangeQueue } from '../../domain/devices/settings/device_change_queue'
import { getDefaultDeviceSettings } from '../../domain/devices/settings/setting_factory'
import type { DeviceWithSettings, Settings } from '../../domain/devices/settings/settings'
import type { DeviceSettingKey, SettingsModel, SettingValue } from '../../domain/devices/settings/settings_model'
import { Feedback } from '../../kernel/feedback'
import { useDependency } from '../../kernel/page_context'
import { useObservableValue } from '../../kernel/state'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import { deviceTypeOf } from '../../models/camera/device_kind'
import type { EditableSettingProps } from '../../widgets/setting_rows/editable_setting_row'
import { multicamAnalyticsProperties } from './copy_to_other_cameras_analytics'
import { type CopyableSetting, SettingCopier } from './setting_copier'
import { settingsAnalyticsProperties } from './settings_analytics'
import { type DeviceSettingsAndUnappliedChanges, SettingsBloc } from './settings_bloc'
import { settingsTexts as texts } from './settings_texts'

interface SettingsView {
  readonly camera: AppCameraModel
  readonly device: DeviceWithSettings
  /** The device's settings. Undefined until they are loaded; `shows` returns false until then. */
  readonly shown: DeviceSettingsAndUnappliedChanges | undefined
  readonly unsentDetails: ChangedDeviceDetails
  /** Whether a setting is available for this device with its current settings. */
  readonly shows: (setting: Settings) => boolean
  /** Whether the user can change settings now. False without a network. */
  readonly canChange: boolean
}

export const DeviceSettingsContext = createContext<SettingsView | undefined>(undefined)

export function useDeviceSettingsContext(): SettingsView {
  const view = useContext(DeviceSettingsContext)
  if (!view) throw new Error('useDeviceSettingsContext must be used within DeviceSettingsContext')
  return view
}

/** Returns what to call the device in texts: "camera", "feeder" or "weather station". */
export const getDeviceTypeName = ({ model }: AppCameraModel): string => texts.device[deviceTypeOf(model)]

/** Describes how a row reads its value from the settings, writes it and displays it. */
interface Setting<T> {
  readonly name: string
  readonly members: readonly DeviceSettingKey[]
  readonly read: (settings: SettingsModel) => T | undefined
  readonly write: (value: T) => SettingsModel
  readonly textOf: (value: T) => string
  /** The setting that is copied to other cameras. If undefined, the value can't be copied. */
  readonly copiedAs?: Settings
  /** Further settings that are copied to other cameras together with this one, such as the times of a time lapse. */
  readonly copiedWith?: readonly DeviceSettingKey[]
  readonly copyNote?: string | undefined
}

/** Returns the functions that read and write a setting that is a single field of `SettingsModel`. */
export const createSettingAccessors = <Member extends DeviceSettingKey>(
  name: Member,
): Pick<Setting<SettingValue<Member>>, 'members' | 'read' | 'write'> => ({
  members: [name],
  read: settings => settings[name] as SettingValue<Member> | undefined,
  write: value => ({ [name]: value }),
})

type DeviceSettingRowProps<T> = Pick<
  EditableSettingProps<T>,
  'name' | 'value' | 'defaultValue' | 'onChange' | 'hint' | 'isEnabled' | 'panel'
> & { readonly textOf: (value: T) => string }

/** Returns the props for the row of a setting: to display, save and copy it. */
export function useDeviceSettingRowProps<T extends {}>(setting: Setting<T>): DeviceSettingRowProps<T> {
  const bloc = useDependency(SettingsBloc)
  const { device, canChange } = useDeviceSettingsContext()
  const { name, read, write, textOf, copiedAs, copiedWith = [] } = setting
  const hint = useUnappliedChangeHint(setting.members)
  const value = read(device.settings)
  const copier = useSettingCopier<T>(
    copiedAs && {
      title: name,
      setting: copiedAs,
      note: setting.copyNote,
      textOf,
      currentValueOf: ({ settings }) => {
        const currentValue = read(settings)
        return currentValue === undefined ? '' : textOf(currentValue)
      },
      copy: (value, targets) => {
        const extraSettings = Object.fromEntries(copiedWith.map(each => [each, device.settings[each]]))
        return bloc.copy({ ...extraSettings, ...write(value) }, targets)
      },
    },
  )
  return {
    name,
    value,
    // If an unknown model doesn't report a setting, don't guess the default value.
    defaultValue:
      device.factory.isUndocumented && value === undefined ? undefined : read(getDefaultDeviceSettings(device.factory)),
    textOf,
    isEnabled: canChange,
    hint,
    onChange: async chosen => {
      await bloc.save(write(chosen))
      const isUnsent = setting.members.some(each => bloc.settings.value?.unsent.includes(each))
      if (!isUnsent) copier?.offer(chosen)
    },
    panel: copier?.createPanel,
  }
}

/** Returns a hint if the user's change of this field hasn't been sent yet. */
export function useUnsentChangeHint(member: keyof ChangedDeviceDetails): string | undefined {
  const unsentText = useUnsentText()
  return useDeviceSettingsContext().unsentDetails[member] === undefined ? undefined : unsentText
}

const useUnsentText = (): string =>
  useObservableValue(useDependency(DeviceChangeQueue).isStored) ? texts.unsent : texts.unsentKeepOpen

/** Returns a hint if the last change is unsent, refused, or hasn't reached the device yet. */
export function useUnappliedChangeHint(members: readonly DeviceSettingKey[]): string | undefined {
  const { camera, shown } = useDeviceSettingsContext()
  const unsentText = useUnsentText()
  const concerns = (changed: readonly DeviceSettingKey[]) => members.some(each => changed.includes(each))
  if (!shown) return undefined
  if (concerns(shown.unsent)) return unsentText
  if (concerns(shown.refused)) return texts.refused(getDeviceTypeName(camera))
  return concerns(shown.onTheWay) ? texts.waiting(getDeviceTypeName(camera)) : undefined
}

/** Returns undefined if the setting can't be copied to other cameras. */
export function useSettingCopier<T>(setting: CopyableSetting<T> | undefined): SettingCopier<T> | undefined {
  const bloc = useDependency(SettingsBloc)
  const feedback = useDependency(Feedback)
  const analytics = useDependency(AnalyticsUseCase)
  const { camera, device } = useDeviceSettingsContext()
  const track = (event: string, targets: readonly CameraSettingsModel[]) => {
    const models = targets.map(target => target.camera.model)
    analytics.track(event, multicamAnalyticsProperties(camera, device.settings, models))
  }
  return setting && bloc.canCopy ? new SettingCopier(setting, bloc, feedback, track) : undefined
}

/** Returns a function that tracks an event with properties of the device and its settings. */
export function useSettingsAnalyticsTracker() {
  const analytics = useDependency(AnalyticsUseCase)
  const { camera, device } = useDeviceSettingsContext()
  return (event: string, more: Readonly<Record<string, string>> = {}) =>
    analytics.track(event, { ...settingsAnalyticsProperties(camera, device.settings), ...more })
}
