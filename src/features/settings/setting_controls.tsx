import type { ReactNode } from 'react'
import type { Settings } from '../../domain/devices/settings/settings'
import type { SettingsMember, SettingsModel, SettingValue } from '../../domain/devices/settings/settings_model'
import text from '../../theme/text.module.css'
import { ChoiceRow } from '../../widgets/setting_rows/choice_row'
import { SwitchRow } from '../../widgets/setting_rows/switch_row'
import styles from './setting_controls.module.css'
import { settingsTexts as texts } from './settings_texts'
import { member, useSetting, useSettingsView } from './use_setting'

/** The settings that are one member of the record, of this kind. */
type Single<Kind> = {
  [Member in SettingsMember & Settings]: SettingValue<Member> extends Kind ? Member : never
}[SettingsMember & Settings]
type ChoiceMember = Single<string | number>
type SwitchMember = Single<boolean>

interface Common<Member> {
  readonly of: Member
  readonly name: string
  /** False for what is a device's own affair. */
  readonly copies?: boolean
  readonly testId?: string
}

interface MemberChoiceProps<Member extends ChoiceMember> extends Common<Member> {
  readonly textOf: (value: SettingValue<Member>) => string
  /** Those that the device's kind has, unless something else limits them. */
  readonly options?: readonly SettingValue<Member>[]
  /** For a device that has the setting although its kind is not known to. */
  readonly all?: readonly SettingValue<Member>[]
  readonly description?: ReactNode
  readonly hintOf?: (value: SettingValue<Member>) => string | undefined
  readonly secondOf?: (value: SettingValue<Member>) => string | undefined
  readonly isAllowed?: (value: SettingValue<Member>) => boolean
  readonly onStep?: (step: 'opened' | 'saved' | 'cancelled') => void
  readonly onChanged?: (value: SettingValue<Member>) => void
}

/** A row for one member of the settings that has a few fixed values. Nothing where the device doesn't have it. */
export function MemberChoice<Member extends ChoiceMember>(props: MemberChoiceProps<Member>) {
  const { of, name, copies = true, textOf, all = [], options, onChanged, ...rest } = props
  const { device, shows } = useSettingsView()
  const row = useSetting({ name, ...member(of), textOf, ...(copies && { copiedAs: of }) })
  if (!shows(of)) return null
  const choices = options ?? (device.factory.choices as { [M in Member]?: typeof all })[of] ?? all
  const change = async (value: SettingValue<Member>) => {
    await row.onChange(value)
    onChanged?.(value)
  }
  return <ChoiceRow {...rest} {...row} onChange={change} options={withPresent(choices, row.value)} />
}

/** What a device has now can be kept, whatever the app would offer. */
function withPresent<T>(options: readonly T[], present: T | undefined): readonly T[] {
  const offered = options.filter(option => option !== 'undefined')
  return present === undefined || present === 'undefined' || offered.includes(present) ? offered : [...offered, present]
}

interface MemberSwitchProps<Member extends SwitchMember> extends Common<Member> {
  readonly hint?: string
  readonly confirm?: () => Promise<boolean | undefined>
  readonly onChanged?: (isOn: boolean) => void
}

const onOrOff = (isOn: boolean) => (isOn ? texts.on : texts.off)

/** A row for one member of the settings that is on or off. */
export function MemberSwitch<Member extends SwitchMember>(props: MemberSwitchProps<Member>) {
  const { of, name, hint, copies = true, confirm, onChanged, testId } = props
  const { shows } = useSettingsView()
  const setting = {
    name,
    hint,
    members: [of],
    read: (settings: SettingsModel) => settings[of] as boolean | undefined,
    write: (isOn: boolean): SettingsModel => ({ [of]: isOn }),
    textOf: onOrOff,
    ...(copies && { copiedAs: of }),
  }
  const { value, defaultValue, onChange, ...row } = useSetting(setting)
  if (!shows(of)) return null
  const change = async (isOn: boolean) => {
    await onChange(isOn)
    onChanged?.(isOn)
  }
  return (
    <SwitchRow {...row} isOn={value ?? defaultValue ?? false} onChange={change} confirm={confirm} testId={testId} />
  )
}

/** Rows that belong together. Without any it isn't there. */
export function Group({ title, children }: { readonly title: string; readonly children: ReactNode }) {
  return (
    <section className={styles.group} aria-label={title}>
      <h2 className={text.titleMedium}>{title}</h2>
      {children}
    </section>
  )
}

interface FactRowProps {
  readonly name: string
  readonly value: string
  readonly testId?: string
}

/** Something to know and perhaps to copy, but not to change. */
export function FactRow({ name, value, testId }: FactRowProps) {
  return (
    <div className={styles.fact} data-testid={testId}>
      <span className={text.bodyLarge}>{value}</span>
      <span className={text.bodyMedium}>{name}</span>
    </div>
  )
}
