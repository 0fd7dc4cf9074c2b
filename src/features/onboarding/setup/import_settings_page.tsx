import { Camera } from 'lucide-react'
import { useAsyncData } from '../../../cloud/use_async_data'
import { AnalyticsUseCase } from '../../../diagnostics/analytics_use_case'
import { AppLogger } from '../../../diagnostics/app_logger'
import type { CameraSettingsModel } from '../../../domain/devices/settings/copy_to_other_cameras/multicam_use_case'
import { Feedback } from '../../../kernel/feedback'
import { useDependency } from '../../../kernel/page_context'
import type { PageProps } from '../../../kernel/route'
import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import text from '../../../theme/text.module.css'
import { PageFrame } from '../../../widgets/frames/page_frame'
import { useBackNavigationAnalytics } from '../../../widgets/frames/use_back_navigation_analytics'
import { LinkRow } from '../../../widgets/setting_rows/link_row'
import { LoadableView } from '../../../widgets/states/loadable_view'
import {
  CenteredLoadingSpinner,
  PlaceholderWidget,
} from '../../../widgets/states/placeholders_and_shimmering_skeletons'
import { DeviceLoadingBoundary } from '../device_loading_boundary'
import { DeviceOnboardingAnalyticsUseCase } from '../onboarding_analytics'
import type { DeviceSetupPageArgs } from '../onboarding_routes'
import { CameraSettingsImporter } from './camera_settings_importer'
import { getImportableSettings } from './importable_settings'
import { ImportableSettingsDialog } from './importable_settings_dialog'
import { settingsImportTexts as texts } from './settings_import_texts'
import styles from './setup_page.module.css'

/** Lets the user choose the camera whose settings are copied to the new one. */
export default function ImportSettingsPage({ argument, close }: PageProps<DeviceSetupPageArgs, boolean>) {
  return (
    <DeviceLoadingBoundary title={texts.title} cameraId={argument.cameraId}>
      {camera => <Sources camera={camera} onDone={() => close(true)} />}
    </DeviceLoadingBoundary>
  )
}

function Sources({ camera, onDone }: { readonly camera: AppCameraModel; readonly onDone: () => void }) {
  const feedback = useDependency(Feedback)
  const analytics = useDependency(AnalyticsUseCase)
  const onboarding = useDependency(DeviceOnboardingAnalyticsUseCase)
  const settingsImport = useDependency(CameraSettingsImporter)
  const [choice, load] = useAsyncData(signal => settingsImport.load(camera, signal), {
    freshForMs: 60_000,
    onError: failure => {
      AppLogger.e('Failed to get matched cameras', failure)
      onboarding.track('importFailed')
    },
  })
  const track = (event: string) =>
    analytics.track(`Import Settings_Device List_${event}`, { 'Device Model ID': String(camera.model) })
  useBackNavigationAnalytics(() => track('back'))
  const retry = () => {
    onboarding.track('importRetried')
    void load()
  }
  const copySettings = async (source: CameraSettingsModel, target: CameraSettingsModel) => {
    track('Select Device')
    const isSure = await feedback.dialog(ImportableSettingsDialog, {
      title: texts.question(source.camera.name),
      settings: getImportableSettings(source, target),
    })
    track(`Select Device${isSure ? '_Import' : '_Cancel'}`)
    if (!isSure) return
    onboarding.track('importing')
    const resultMessages = { done: texts.done(source.camera.name), failed: texts.notImported }
    try {
      await feedback.whileLoading(settingsImport.copySettings(source, target), texts.importing, resultMessages)
      onboarding.track('imported')
      feedback.showMessage(resultMessages.done, { type: 'successful' })
      onDone()
    } catch (error) {
      AppLogger.e('Failed to import settings', error)
      feedback.showFailure(error, texts.notImported)
    }
  }
  return (
    <PageFrame title={texts.title}>
      <LoadableView
        value={choice}
        failed={texts.failed}
        failedIcon={Camera}
        onRetry={retry}
        skeleton={<CenteredLoadingSpinner />}
      >
        {({ target, sources }) =>
          sources.length === 0 ? (
            <PlaceholderWidget image={Camera} title={texts.none} message={texts.noneHint} />
          ) : (
            <>
              <p className={`${styles.intro} ${text.bodyMedium}`}>{texts.intro}</p>
              {sources.map(source => (
                <LinkRow
                  key={source.camera.id}
                  icon={Camera}
                  name={source.camera.name}
                  hint={source.camera.typeName}
                  onOpen={() => void copySettings(source, target)}
                />
              ))}
            </>
          )
        }
      </LoadableView>
    </PageFrame>
  )
}
