import { commonTexts } from '../../../kernel/common_texts'
import type { DialogProps } from '../../../kernel/feedback'
import text from '../../../theme/text.module.css'
import { DialogTextButton, PlainDialog } from '../../../widgets/frames/dialog_frames'
import type { ImportableSetting } from './importable_settings'
import styles from './importable_settings_dialog.module.css'
import { settingsImportTexts as texts } from './settings_import_texts'

interface Importable {
  readonly title: string
  readonly settings: readonly ImportableSetting[]
  /** Whether the settings have been copied already, so that there is nothing to confirm. */
  readonly isDone?: boolean
}

/** Lists the settings to copy and asks for confirmation. With `isDone`, lists the settings that were copied. */
export function ImportableSettingsDialog({ argument, close }: DialogProps<Importable, boolean>) {
  const { title, settings, isDone = false } = argument
  return (
    <PlainDialog
      title={title}
      actions={
        isDone ? (
          <DialogTextButton label={commonTexts.actionOk} onPressed={() => close(false)} />
        ) : (
          <>
            <DialogTextButton label={commonTexts.actionCancel} onPressed={() => close(false)} />
            <DialogTextButton label={texts.action} isDisabled={settings.length === 0} onPressed={() => close(true)} />
          </>
        )
      }
    >
      {settings.length === 0 && texts.nothing}
      <dl className={styles.settings}>
        {settings.map(({ name, value }) => (
          <div key={name}>
            <dt className={text.bodyMedium}>{name}</dt>
            <dd className={text.bodyLarge}>{value}</dd>
          </div>
        ))}
      </dl>
    </PlainDialog>
  )
}
