import { useDependency } from '../../kernel/page_context'
import { validateAll } from '../../utils/text_field_validator'
import { TextField } from '../../widgets/fields/text_field'
import styles from './fields.module.css'
import { SettingsBloc } from './settings_bloc'
import { settingsTexts as texts } from './settings_texts'
import { useDeviceSettingsContext, useUnsentChangeHint } from './use_setting'
import { removeFocusOnEnterKey, useTextFieldState } from './use_text_field_state'

const errorTexts: Readonly<Record<string, string>> = {
  validatorNonEmpty: texts.nameEmpty,
  validatorCameraName: texts.nameRules,
}

/**
 * The device's name, saved when the user leaves the field. It's printed on each photo, so only characters that the
 * device supports are allowed.
 */
export function DeviceNameField() {
  const bloc = useDependency(SettingsBloc)
  const { camera, device, canChange } = useDeviceSettingsContext()
  const { text, type, error, refuse, save, isSaving } = useTextFieldState(camera.name)
  const unsent = useUnsentChangeHint('name')
  const { maxNameLength } = device.factory

  const saveIfChanged = () => {
    const typed = text.trim()
    // Not while the user is typing: the cursor would jump to the end of the text.
    const name = typed.toUpperCase()
    // A name that wasn't changed keeps its small letters.
    if (typed === camera.name.trim() || name === camera.name) return type(camera.name)
    type(name)
    const reason = validateAll(['nonEmpty', 'cameraName'], name)
    if (reason) return refuse(errorTexts[reason])
    void save(bloc.saveDetails({ name }))
  }
  return (
    <div className={styles.field}>
      <TextField
        label={texts.name}
        value={text}
        onValue={type}
        onBlur={saveIfChanged}
        onKeyDown={removeFocusOnEnterKey}
        error={error}
        help={unsent}
        maxLength={maxNameLength}
        readOnly={isSaving || !canChange}
        autoCapitalize="characters"
        autoComplete="off"
        spellCheck={false}
        enterKeyHint="done"
        data-testid="settings_device_name"
      />
    </div>
  )
}
