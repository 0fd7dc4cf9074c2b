import { useCallback, useEffect, useState } from 'react'
import { feedingTypeTexts } from '../../../domain/devices/settings/feeding_type_texts'
import { settingFactoryOf } from '../../../domain/devices/settings/setting_factory'
import { SettingsChanges } from '../../../domain/devices/settings/settings_changes'
import type { StatusSettingsModel } from '../../../domain/devices/settings/settings_model'
import { SettingsUseCase } from '../../../domain/devices/settings/settings_use_case'
import { AppFailure } from '../../../kernel/failure'
import { useInstance } from '../../../kernel/page_context'
import { failed, type Loadable, ready } from '../../../kernel/state'
import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import { ChoiceRow } from '../../../widgets/setting_rows/choice_row'
import { ErrorBar } from '../../../widgets/states/loadable_view'
import { calibrationTexts } from './calibration_texts'
import styles from './feed_type_row.module.css'

const texts = calibrationTexts.fillHopper

interface RowProps {
  readonly feeder: AppCameraModel
  /** Hears what the feeder is set to, and each choice. */
  readonly onType?: (type: string | undefined) => void
}

/** What is in the hopper. It is one of the feeder's settings. */
export function FeedTypeRow({ feeder, onType }: RowProps) {
  const useCase = useInstance(SettingsUseCase)
  const changes = useInstance(SettingsChanges)
  const [settings, setSettings] = useState<Loadable<StatusSettingsModel>>({
    status: 'loading',
    data: useCase.atHand(feeder.id),
  })
  // biome-ignore lint/correctness/useExhaustiveDependencies: the feeder's state changes meanwhile, not its settings
  const load = useCallback(
    () =>
      useCase.load(feeder).then(
        told => {
          setSettings(ready(told))
          onType?.(told.settings.feedingType)
        },
        error => setSettings(former => failed(AppFailure.from(error), former)),
      ),
    [useCase, feeder.id],
  )
  useEffect(() => void load(), [load])
  const { data } = settings
  if (settings.status === 'failed' && !data)
    return <ErrorBar message={texts.settingsFailed} onRetry={() => void load()} />
  return (
    <div className={styles.row}>
      <ChoiceRow
        name={texts.feedType}
        value={data?.settings.feedingType}
        options={settingFactoryOf(feeder.model).choices.feedingType ?? []}
        textOf={type => feedingTypeTexts[type]}
        hint={texts.feedTypeHint}
        isEnabled={data !== undefined}
        onChange={async feedingType => {
          if (!data) return
          onType?.(feedingType)
          await changes.save(feeder, { feedingType })
          setSettings(ready({ ...data, settings: { ...data.settings, feedingType } }))
        }}
        testId="calibration_feed_type"
      />
    </div>
  )
}
