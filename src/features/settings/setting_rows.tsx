import type { ReactNode } from 'react'
import type { Settings } from '../../domain/devices/settings/settings'
import type { DeviceSettingKey, SettingsModel, SettingValue } from '../../domain/devices/settings/settings_model'
import { getTestIdAttributes } from '../../kernel/test_attributes'
import text from '../../theme/text.module.css'
import { ChoiceRow } from '../../widgets/setting_rows/choice_row'
import { SwitchRow } from '../../widgets/setting_rows/switch_row'
import styles from './setting_rows.module.css'
import { settingsTexts as texts } from './settings_texts'
import { createSettingAccessors, useDeviceSettingRowProps, useDeviceSettingsContext } from './use_setting'

/** Names of the settings whose value has the type `Kind`. Leaves out settings that consist of several fields. */
type FieldOfType<Kind> = {
  [Member in DeviceSettingKey & Settings]: SettingValue<Member> extends Kind ? Member : never
}[DeviceSettingKey & Settings]
type ChoiceMember = FieldOfType<string | number>
type SwitchMember = FieldOfType<boolean>

interface CommonSettingRowProps<Member> {
  readonly of: Member
  readonly name: string
  /** Whether the value can be copied to other cameras. */
  readonly isCopyable?: boolean
  readonly testId?: string
  readonly valueKey?: string
}

interface SettingChoiceRowProps<Member extends ChoiceMember> extends CommonSettingRowProps<Member> {
  readonly textOf: (value: SettingValue<Member>) => string
  /** The values to choose from. By default, those that the device's model supports. */
  readonly options?: readonly SettingValue<Member>[]
  /** The values to choose from if the app doesn't know which ones the model supports. */
  readonly fallbackOptions?: readonly SettingValue<Member>[]
  readonly description?: ReactNode
  readonly hintOf?: (value: SettingValue<Member>) => string | undefined
  readonly secondOf?: (value: SettingValue<Member>) => string | undefined
  readonly isAllowed?: (value: SettingValue<Member>) => boolean
  readonly onStep?: (step: 'opened' | 'saved' | 'cancelled') => void
  readonly onChanged?: (value: SettingValue<Member>) => void
}

/** A row for a setting with a few fixed values. Renders nothing if the device doesn't have the setting. */
export function SettingChoiceRow<Member extends ChoiceMember>(props: SettingChoiceRowProps<Member>) {
  const { of, name, isCopyable = true, textOf, fallbackOptions = [], options, onChanged, ...rest } = props
  const { device, shows } = useDeviceSettingsContext()
  const row = useDeviceSettingRowProps({
    name,
    ...createSettingAccessors(of),
    textOf,
    ...(isCopyable && { copiedAs: of }),
  })
  if (!shows(of)) return null
  const choices =
    options ?? (device.factory.choices as { [M in Member]?: typeof fallbackOptions })[of] ?? fallbackOptions
  const change = async (value: SettingValue<Member>) => {
    await row.onChange(value)
    onChanged?.(value)
  }
  return <ChoiceRow {...rest} {...row} onChange={change} options={withCurrentValue(choices, row.value)} />
}

/** Adds the current value to the options if it's missing, so that the user can keep it. */
function withCurrentValue<T>(options: readonly T[], current: T | undefined): readonly T[] {
  const offered = options.filter(option => option !== 'undefined')
  return current === undefined || current === 'undefined' || offered.includes(current) ? offered : [...offered, current]
}

interface SettingSwitchRowProps<Member extends SwitchMember> extends CommonSettingRowProps<Member> {
  readonly hint?: string
  readonly confirm?: () => Promise<boolean | undefined>
  readonly onChanged?: (isOn: boolean) => void
}

const onOrOff = (isOn: boolean) => (isOn ? texts.on : texts.off)

/** A row for a setting that is on or off. Renders nothing if the device doesn't have the setting. */
export function SettingSwitchRow<Member extends SwitchMember>(props: SettingSwitchRowProps<Member>) {
  const { of, name, hint, isCopyable = true, confirm, onChanged, testId } = props
  const { shows } = useDeviceSettingsContext()
  const setting = {
    name,
    members: [of],
    read: (settings: SettingsModel) => settings[of] as boolean | undefined,
    write: (isOn: boolean): SettingsModel => ({ [of]: isOn }),
    textOf: onOrOff,
    ...(isCopyable && { copiedAs: of }),
  }
  const { value, defaultValue, onChange, hint: temporaryHint, ...row } = useDeviceSettingRowProps(setting)
  if (!shows(of)) return null
  const change = async (isOn: boolean) => {
    await onChange(isOn)
    onChanged?.(isOn)
  }
  return (
    <SwitchRow
      {...row}
      isOn={value ?? defaultValue ?? false}
      hint={hint}
      temporaryHint={temporaryHint}
      onChange={change}
      confirm={confirm}
      testId={testId}
    />
  )
}

interface ReadOnlySettingRowProps {
  readonly name: string
  readonly value: string
  readonly testId?: string
  readonly valueKey?: string
}

/** A read-only value. Its text can be selected. */
export function ReadOnlySettingRow({ name, value, testId, valueKey }: ReadOnlySettingRowProps) {
  return (
    <div className={styles.fact} data-testid={testId}>
      <span className={text.bodyLarge} {...(valueKey && getTestIdAttributes(valueKey, { value }))}>
        {value}
      </span>
      <span className={text.bodyMedium}>{name}</span>
    </div>
  )
}
