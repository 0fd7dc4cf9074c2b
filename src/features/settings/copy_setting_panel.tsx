import { useId, useMemo } from 'react'
import { useServerData } from '../../cloud/use_server_data'
import type {
  CameraExcludedFromSettingCopy,
  CameraSettingsModel,
} from '../../domain/devices/settings/copy_to_other_cameras/multicam_use_case'
import { useObservableValue } from '../../kernel/state'
import { getTestIdAttributes } from '../../kernel/test_attributes'
import text from '../../theme/text.module.css'
import { CheckboxRow } from '../../widgets/fields/radio_and_checkbox_rows'
import { Switch } from '../../widgets/fields/switch'
import { ErrorBar } from '../../widgets/states/loadable_view'
import { Spinner } from '../../widgets/touch/spinner'
import type { CamerasToCopySettingTo } from './cameras_to_copy_setting_to'
import styles from './copy_setting_panel.module.css'
import { settingsTexts as texts } from './settings_texts'

interface CopySettingPanelProps {
  readonly choice: CamerasToCopySettingTo
  /** The new value, formatted for the user. */
  readonly chosen: string
  readonly currentValueOf: (target: CameraSettingsModel) => string
  readonly note?: string | undefined
  /**
   * Whether the user has opened the panel to copy a value that is already saved. Then the switch that turns copying
   * on and off is hidden.
   */
  readonly isStandalone?: boolean
}

/**
 * Lets the user copy a value to other cameras. Shown below the editor of a setting. Loads the other cameras once
 * copying is turned on.
 */
export function CopySettingPanel({
  choice,
  chosen,
  currentValueOf,
  note,
  isStandalone = false,
}: CopySettingPanelProps) {
  const { bloc } = choice
  const isOn = useObservableValue(choice.isOn)
  const deselected = useObservableValue(choice.deselected)
  const candidates = useServerData(bloc.candidates, { isNeeded: isOn })
  const id = useId()
  // biome-ignore lint/correctness/useExhaustiveDependencies: `options` depends on the candidates
  const { matching, excluded } = useMemo(() => choice.options, [choice, candidates])

  const targets = matching.filter(({ camera }) => !deselected.has(camera.id)).length
  return (
    <section className={styles.panel} aria-labelledby={id}>
      <label className={styles.title} htmlFor={`${id}_switch`} hidden={isStandalone}>
        <span id={id} className={text.bodyLarge}>
          {isOn && candidates.status === 'ready' && targets > 0 ? texts.copyTo(targets) : texts.copyTitle}
        </span>
        <Switch
          id={`${id}_switch`}
          isOn={isOn}
          onChange={willBeOn => choice.setOn(willBeOn)}
          {...getTestIdAttributes('settings_multicam_toggle', { value: String(isOn) })}
        />
      </label>
      {isOn && note && <p className={text.bodyMedium}>{note}</p>}
      {isOn && candidates.status === 'loading' && !candidates.data && (
        <span className={styles.ring}>
          <Spinner />
        </span>
      )}
      {isOn && candidates.status === 'failed' && (
        <ErrorBar message={texts.copyFailed} onRetry={() => void bloc.candidates.reload()} />
      )}
      {isOn && candidates.status === 'ready' && matching.length === 0 && (
        <p className={text.bodyMedium}>{texts.copyNobody}</p>
      )}
      {isOn && matching.length > 1 && (
        <CheckboxRow
          label={texts.copyAll(matching.length)}
          isStrong
          second={excluded.length > 0 ? texts.copyLeftOut(excluded.length) : undefined}
          isOn={targets === matching.length}
          isPartlySelected={targets > 0 && targets < matching.length}
          onChange={() => choice.toggleAll()}
        />
      )}
      {isOn &&
        matching.map(target => {
          const { id: camera, name } = target.camera
          const isChosen = !deselected.has(camera)
          const currentValue = texts.copyNow(currentValueOf(target))
          return (
            <CheckboxRow
              key={camera}
              label={name}
              second={isChosen ? `${currentValue}\n${texts.copyNew(chosen)}` : currentValue}
              isOn={isChosen}
              onChange={() => choice.toggle(camera)}
            />
          )
        })}
      {isOn && excluded.length > 0 && <LeftOut cameras={excluded} />}
    </section>
  )
}

/** Lists the cameras that can't get the value, grouped by reason. */
function LeftOut({ cameras }: { readonly cameras: readonly CameraExcludedFromSettingCopy[] }) {
  const reasons = [...new Set(cameras.map(({ reason }) => reason))]
  return (
    <div className={`${styles.leftOut} ${text.bodyMedium}`}>
      <h3 className={text.titleSmall}>{texts.copyLeftOut(cameras.length)}</h3>
      {reasons.map(reason => {
        const names = cameras.filter(each => each.reason === reason).map(({ camera }) => camera.name)
        return <p key={reason}>{texts.copyObstacle[reason](names.join(', '))}</p>
      })}
    </div>
  )
}
