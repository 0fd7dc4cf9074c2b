import { useState } from 'react'
import { useAsyncData } from '../../../cloud/use_async_data'
import { feedTypeTexts } from '../../../domain/devices/settings/feed_type_texts'
import { settingFactoryOf } from '../../../domain/devices/settings/setting_factory'
import { SettingsChangeQueue } from '../../../domain/devices/settings/settings_change_queue'
import type { StatusSettingsModel } from '../../../domain/devices/settings/settings_model'
import { settingsNotSavedTexts } from '../../../domain/devices/settings/settings_not_saved_texts'
import { SettingsUseCase } from '../../../domain/devices/settings/settings_use_case'
import { useDependency } from '../../../kernel/page_context'
import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import { ChoiceRow } from '../../../widgets/setting_rows/choice_row'
import { ErrorBar } from '../../../widgets/states/loadable_view'
import { feederCalibrationTexts } from './calibration_texts'
import styles from './feed_type_choice_row.module.css'

const texts = feederCalibrationTexts.fillHopper

interface FeedTypeChoiceRowProps {
  readonly feeder: AppCameraModel
  /** Called with the feed type when it has loaded, and each time the user changes it. */
  readonly onType?: (type: string | undefined) => void
}

/** Selects the type of feed in the hopper, which is one of the feeder's settings. */
export function FeedTypeChoiceRow({ feeder, onType }: FeedTypeChoiceRowProps) {
  const useCase = useDependency(SettingsUseCase)
  const changes = useDependency(SettingsChangeQueue)
  const [{ status, data }, load] = useAsyncData(
    async signal => {
      const loaded = await useCase.load(feeder)
      signal.throwIfAborted()
      onType?.(loaded.settings.feedingType)
      return loaded
    },
    // Loads the settings only once, since `onType` is called for each load.
    { initial: useCase.getCached(feeder.id), freshForMs: Number.POSITIVE_INFINITY },
  )
  const [chosen, setChosen] = useState<StatusSettingsModel['settings']['feedingType']>()
  if (status === 'failed' && !data) return <ErrorBar message={texts.settingsFailed} onRetry={() => void load()} />
  return (
    <div className={styles.row}>
      <ChoiceRow
        name={texts.feedType}
        value={chosen ?? data?.settings.feedingType}
        options={settingFactoryOf(feeder.model).choices.feedingType ?? []}
        textOf={type => feedTypeTexts[type]}
        hint={texts.feedTypeHint}
        isEnabled={data !== undefined}
        onChange={async feedingType => {
          onType?.(feedingType)
          await changes.save(feeder, { feedingType })
          setChosen(feedingType)
        }}
        explainLate={() => settingsNotSavedTexts.notSaved([feeder.name])}
        testId="calibration_feed_type"
      />
    </div>
  )
}
