import { useId, useState } from 'react'
import type { OperatingMode, SettingsModel } from '../../domain/devices/settings/settings_model'
import { type DialogProps, Feedback } from '../../kernel/feedback'
import { useDependency } from '../../kernel/page_context'
import { parseTimeOfDay } from '../../utils/setting_value_formats'
import { RadioRow } from '../../widgets/fields/radio_and_checkbox_rows'
import { EditorDialog } from '../../widgets/frames/editor_dialog'
import { EditableSettingRow, type SettingEditorExtraPanel } from '../../widgets/setting_rows/editable_setting_row'
import { LinkRow } from '../../widgets/setting_rows/link_row'
import styles from './operating_hours_row.module.css'
import { settingsTexts as texts } from './settings_texts'
import { formatTimeSettingAs24Hour, formatTimeSettingForDisplay, useTimePicker } from './time_setting_row'
import { useDeviceSettingRowProps, useDeviceSettingsContext } from './use_setting'

interface Operating {
  readonly mode: OperatingMode
  /** Start and end of the hours in which the camera works, as "08:05". Also set if it works all day. */
  readonly start: string
  readonly end: string
}

type Hours = Pick<Operating, 'start' | 'end'>

const hoursIn = ({ operatingStart, operatingEnd }: SettingsModel, byDefault: Hours): Hours => ({
  start: formatTimeSettingAs24Hour(operatingStart) ?? byDefault.start,
  end: formatTimeSettingAs24Hour(operatingEnd) ?? byDefault.end,
})

const operatingText = ({ mode, start, end }: Operating): string =>
  mode === 'scheduled'
    ? texts.scheduled(formatTimeSettingForDisplay(start), formatTimeSettingForDisplay(end))
    : texts.values.operating[mode]

/** The hours in which the camera takes photos. */
export function OperatingHoursRow() {
  const feedback = useDependency(Feedback)
  const { choices, defaults } = useDeviceSettingsContext().device.factory
  const defaultHours = hoursIn(defaults, { start: '00:00', end: '00:00' })
  const row = useDeviceSettingRowProps<Operating>({
    name: texts.operating,
    members: ['operating', 'operatingStart', 'operatingEnd'],
    read: settings => settings.operating && { mode: settings.operating, ...hoursIn(settings, defaultHours) },
    // Only the mode `scheduled` uses the hours, so the other modes leave them unchanged.
    write: ({ mode, start, end }) => ({
      operating: mode,
      ...(mode === 'scheduled' && { operatingStart: parseTimeOfDay(start), operatingEnd: parseTimeOfDay(end) }),
    }),
    textOf: operatingText,
    copiedAs: 'operating',
  })
  const modes = choices.operating ?? ['always', 'scheduled']
  return (
    <EditableSettingRow
      {...row}
      edit={(value, panel) =>
        feedback.dialog(
          OperatingModeDialog,
          { value: value ?? { mode: 'always', ...defaultHours }, modes, panel },
          { closesOnOutsideTap: false },
        )
      }
      testId="settings-operating-hours"
    />
  )
}

interface OperatingChoice {
  readonly value: Operating
  readonly modes: readonly OperatingMode[]
  readonly panel: SettingEditorExtraPanel<Operating> | undefined
}

function OperatingModeDialog({ argument, close }: DialogProps<OperatingChoice, Operating>) {
  const { value, modes, panel } = argument
  const [chosen, setChosen] = useState<Operating>(value)
  const pick = useTimePicker()
  const name = useId()
  const change = async (edge: 'start' | 'end', title: string) => {
    const time = await pick(title, chosen[edge])
    if (time) setChosen(current => ({ ...current, [edge]: time }))
  }
  return (
    <EditorDialog title={texts.operating} onCancel={() => close()} onSave={() => close(chosen)}>
      {texts.operatingHint}
      <div className={styles.modes} role="radiogroup" aria-label={texts.operating}>
        {modes.map(mode => (
          <RadioRow
            key={mode}
            name={name}
            label={texts.values.operating[mode]}
            isOn={mode === chosen.mode}
            onChoose={() => setChosen({ ...chosen, mode })}
            testId={`operating-${mode}`}
          />
        ))}
      </div>
      {chosen.mode === 'scheduled' && (
        <div className={styles.times}>
          <LinkRow
            name={texts.operatingStart}
            value={formatTimeSettingForDisplay(chosen.start)}
            onOpen={() => void change('start', texts.operatingStart)}
          />
          <LinkRow
            name={texts.operatingEnd}
            value={formatTimeSettingForDisplay(chosen.end)}
            onOpen={() => void change('end', texts.operatingEnd)}
          />
        </div>
      )}
      {panel?.view(chosen)}
    </EditorDialog>
  )
}
