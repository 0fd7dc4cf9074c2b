import { EllipsisVertical } from 'lucide-react'
import { useId, useState } from 'react'
import { type DialogProps, Feedback } from '../../kernel/feedback'
import { useDependency } from '../../kernel/page_context'
import text from '../../theme/text.module.css'
import { Switch } from '../fields/switch'
import { EditorDialog } from '../frames/editor_dialog'
import { IconButton } from '../touch/button'
import { Spinner } from '../touch/spinner'
import type { SettingEditorExtraPanel } from './editable_setting_row'
import { SettingErrorMessage } from './setting_row'
import styles from './setting_row.module.css'
import { settingRowTexts as texts } from './setting_row_texts'
import { type SettingChangeHandlers, useOptimisticSettingChange } from './use_optimistic_setting_change'

interface SwitchRowProps extends SettingChangeHandlers<boolean> {
  readonly name: string
  readonly isOn: boolean
  readonly hint?: string | undefined
  /** Replaces `hint` for a while, such as "Waiting for the camera". The row keeps its height. */
  readonly temporaryHint?: string | undefined
  readonly isEnabled?: boolean
  /**
   * Asks for confirmation before the setting is switched on. If it resolves to false, the setting stays off. Switching
   * off needs no confirmation.
   */
  readonly confirm?: (() => Promise<boolean | undefined>) | undefined
  /** Additional content of the setting. If given, the row has a button that opens it in an editor. */
  readonly panel?: (() => SettingEditorExtraPanel<boolean> | undefined) | undefined
  readonly testId?: string | undefined
}

/** Setting with a switch that takes effect immediately. */
export function SwitchRow(props: SwitchRowProps) {
  const { name, isOn, hint, temporaryHint, isEnabled = true, confirm, panel, testId } = props
  const feedback = useDependency(Feedback)
  const { shown, isWaiting, errorMessage, change } = useOptimisticSettingChange(isOn, props)
  const id = useId()

  const switchTo = async (willBeOn: boolean) => {
    if (isWaiting || (willBeOn && confirm && !(await confirm()))) return
    await change(willBeOn)
  }
  const openPanel = async () => {
    const opened = panel?.()
    if (!opened) return
    const saved = await feedback.dialog(
      SwitchDialog,
      { name, isOn: shown, panel: opened },
      { closesOnOutsideTap: false },
    )
    if (saved === undefined || (saved && confirm && !(await confirm()))) return opened.onCancel()
    if (saved !== isOn) void change(saved)
    opened.onSave(saved)
  }
  return (
    <div>
      <div className={styles.ends}>
        <label htmlFor={id} className={styles.row} data-lines={hint ? 2 : 1} data-disabled={!isEnabled || undefined}>
          <span className={`${styles.words} ${isEnabled ? '' : styles.off}`}>
            <span id={`${id}_name`} className={text.bodyLarge}>
              {name}
            </span>
            {(hint || temporaryHint) && (
              <span id={`${id}_hint`} className={`${styles.second} ${styles.hints} ${text.bodyMedium}`}>
                <span hidden={Boolean(temporaryHint)}>{hint}</span>
                <span>{temporaryHint}</span>
              </span>
            )}
          </span>
          <span className={`${styles.switch} ${isEnabled ? '' : styles.off}`} data-on={shown}>
            <Switch
              id={id}
              isOn={shown}
              disabled={!isEnabled}
              aria-busy={isWaiting || undefined}
              aria-labelledby={`${id}_name`}
              aria-describedby={`${id}_hint ${id}_refusal`}
              data-testid={testId}
              onChange={willBeOn => void switchTo(willBeOn)}
            />
            {isWaiting && <Spinner />}
          </span>
        </label>
        {panel && (
          <IconButton
            icon={EllipsisVertical}
            aria-label={texts.more(name)}
            aria-disabled={isWaiting || undefined}
            onClick={isWaiting ? undefined : () => void openPanel()}
          />
        )}
      </div>
      <SettingErrorMessage id={`${id}_refusal`} sentence={errorMessage} />
    </div>
  )
}

interface SwitchEditor {
  readonly name: string
  readonly isOn: boolean
  readonly panel: SettingEditorExtraPanel<boolean>
}

function SwitchDialog({ argument: { name, isOn, panel }, close }: DialogProps<SwitchEditor, boolean>) {
  const [chosen, setChosen] = useState(isOn)
  const id = useId()
  return (
    <EditorDialog title={name} onCancel={() => close()} onSave={() => close(chosen)}>
      <label htmlFor={id} className={styles.inDialog}>
        <span className={text.bodyLarge}>{chosen ? texts.on : texts.off}</span>
        <Switch id={id} isOn={chosen} aria-label={name} onChange={setChosen} />
      </label>
      {panel.view(chosen)}
    </EditorDialog>
  )
}
