/*
 * Waits until the new camera is loaded and its replacement is known, from the camera itself or
 * from the progress store, and then shows one card each for settings, location and media. The
 * cards are derived on each render from one replacement record, where the store's record outranks
 * the one on the camera. Each part has three states: true for copied, false for failed and
 * undefined for not decided yet. Failed settings or location can be retried, and the location can
 * also be set by hand. Finishing asks the setup bloc first and then ends the onboarding flow.
 */
import { Images, MapPin, SlidersHorizontal } from 'lucide-react'
import { type ReactNode, useEffect, useState } from 'react'
import { useServerDataUpdates } from '../../../cloud/use_server_data'
import { AppLogger } from '../../../diagnostics/app_logger'
import { DevicePlansStore } from '../../../domain/plans/device_plans'
import { commonTexts } from '../../../kernel/common_texts'
import { Feedback } from '../../../kernel/feedback'
import { useDependency, useDisposable, useRouter } from '../../../kernel/page_context'
import type { PageProps } from '../../../kernel/route'
import { useObservableValue } from '../../../kernel/state'
import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import { type DeviceReplacementRecord, getDeviceReplacementProgress } from '../../../models/camera/device_replacement'
import text from '../../../theme/text.module.css'
import { PageFrame } from '../../../widgets/frames/page_frame'
import { Button } from '../../../widgets/touch/button'
import { CameraSeriesIconWidget } from '../camera_series_icon_widget'
import { DeviceReplacementProgressStore } from '../card/device_replacement_progress_store'
import { DeviceLoadingBoundary } from '../device_loading_boundary'
import { DeviceOnboardingAnalyticsUseCase } from '../onboarding_analytics'
import { type DeviceSetupPageArgs, onboardingFlow } from '../onboarding_routes'
import { onboardingTexts } from '../onboarding_texts'
import { DeviceSetupBloc } from '../setup/device_setup_bloc'
import { DeviceSetupStepCard } from '../setup/device_setup_step_card'
import styles from '../setup/setup_page.module.css'
import { type CopiedDeviceDataKind, DeviceReplacementDataCopier } from './device_replacement_data_copier'
import { DeviceReplacementAnalyticsUseCase } from './replacement_analytics'
import { useReplacedDevice } from './use_replaced_device'
import { ViewImportedSettingsButton } from './view_imported_settings_button'

const texts = onboardingTexts.transfer

/**
 * Sent along with both the `copyFailed` and the `copyRetried` event, so keep the two calls on the
 * same constant.
 */
const replacesDevice = { 'Onboarding Type': 'Replace Device' }

/**
 * Undefined has to be tested before truthiness: a plain `isDone ? … : …` would report a part that
 * is still being copied as failed.
 */
const stateText = (isDone: boolean | undefined): string =>
  isDone === undefined ? texts.onTheWay : isDone ? texts.isThere : texts.notThere

/**
 * A map iterates in insertion order, so `findLast` picks the record that was added last. If
 * entries 7 and 9 both name this device and 9 was added later, the result is entry 9. No match
 * gives undefined.
 */
const recordOf = (records: ReadonlyMap<number, DeviceReplacementRecord>, newDevice: string) =>
  [...records.values()].findLast(record => record.newPhysicalDeviceIdentifier === newDevice)

/** Shows how settings, location and photos are moved from the old device to the new one. */
export default function DeviceReplacementProgressPage({ argument: { cameraId } }: PageProps<DeviceSetupPageArgs>) {
  const { records } = useDependency(DeviceReplacementProgressStore)
  // Once the replacement is complete, the device's own data may no longer contain it. So also check the separate list
  // of replacements.
  const hasRecord = useObservableValue(records, all => recordOf(all, cameraId) !== undefined)
  // Either source is enough to show the page, so it stays complete when the camera drops its
  // active replacement while the store still has a record.
  return (
    <DeviceLoadingBoundary
      title={texts.title}
      cameraId={cameraId}
      isComplete={camera => hasRecord || camera.activeDeviceReplacement !== undefined}
    >
      {camera => <Transfer camera={camera} />}
    </DeviceLoadingBoundary>
  )
}

function Transfer({ camera }: { readonly camera: AppCameraModel }) {
  const router = useRouter()
  const feedback = useDependency(Feedback)
  const transfers = useDependency(DeviceReplacementDataCopier)
  const analytics = useDependency(DeviceReplacementAnalyticsUseCase)
  const onboarding = useDependency(DeviceOnboardingAnalyticsUseCase)
  const setupBloc = useDisposable(DeviceSetupBloc.make({ cameraId: camera.id }))
  // `finish` needs to know whether the device has a plan.
  useServerDataUpdates(useDependency(DevicePlansStore).request(camera.id))
  const replacement = camera.activeDeviceReplacement
  const records = useObservableValue(useDependency(DeviceReplacementProgressStore).records)
  // The id of the active replacement is the most exact key. Without an active replacement the
  // lookup is made with -1, and when it finds nothing, the last record for this device is used.
  const serverRecord = records.get(replacement?.deviceReplacementId ?? -1) ?? recordOf(records, camera.id)
  // Until the store has a record, the flags on the camera's own replacement are shown.
  // `serverRecord` stays separate because the photo count and the progress calculation depend on
  // whether it exists.
  const record = serverRecord ?? replacement
  const count = serverRecord?.imageCount
  // The part whose "try again" button shows that it is working, or undefined when no retry runs.
  const [retrying, setRetrying] = useState<CopiedDeviceDataKind>()

  const { isSettingsTransferred, isLocationTransferred } = record ?? {}
  // The check is against `false` itself, because undefined means that the copy isn't decided yet.
  // As the flag is a dependency, renders that leave it at `false` don't track the failure again,
  // but a change from true or undefined to `false` does.
  useEffect(() => {
    if (isSettingsTransferred !== false) return
    onboarding.track('copyFailed', replacesDevice)
    analytics.track('Import All_Device Settings_Error')
  }, [isSettingsTransferred, analytics, onboarding])
  useEffect(() => {
    if (isLocationTransferred === false) analytics.track('Import All_Update Location and Direction_Error')
  }, [isLocationTransferred, analytics])

  // Copies one failed part again. The outcome isn't stored here: the card changes only when a new
  // record or camera arrives with another flag.
  const retry = async (part: CopiedDeviceDataKind) => {
    feedback.clearMessage()
    setRetrying(part)
    if (part === 'settings') onboarding.track('copyRetried', replacesDevice)
    analytics.track(
      part === 'settings'
        ? 'Import All_Device Settings_Error_Try Again'
        : 'Import All_Update Location and Direction_Error_Try Again',
    )
    // Errors end in this block, so the line after it runs on success and on failure alike and the
    // button stops showing work. The buttons call `retry` without awaiting it, so nobody else
    // would handle a rejection.
    try {
      await transfers.retry(part, camera)
    } catch (error) {
      AppLogger.d(`Failed to copy the ${part} of the old device: ${error}`)
      feedback.showFailure(error, texts.failedAgain)
    }
    setRetrying(undefined)
  }
  const finish = async () => {
    // A refusal leaves the user on this page, and the success event isn't tracked.
    if (!(await setupBloc.confirmFinish(['plan']))) return
    analytics.track('Import All_Success_Go to Home')
    router.finishFlow(onboardingFlow)
  }
  const setLocationManually = async () => {
    // Read before the step opens, so the event tells why the user came: after a failed copy it
    // ends in `_Error_Edit Manually`, otherwise it has no suffix.
    const hasFailed = isLocationTransferred === false
    analytics.track(`Import All_Update Location and Direction${hasFailed ? '_Error_Edit Manually' : ''}`)
    // The flag is set only if the step reports success. It also needs the old device's id, which
    // is taken from the active replacement, so without one the method ends here.
    if (!(await setupBloc.openStep('place')) || !replacement) return
    const pair = { newDevice: camera.id, oldDevice: replacement.oldDevicePhysicalId }
    // Marks the location as done, so that the choice made by hand counts like a successful copy.
    // If saving the flag fails, this is only logged and the user sees no message.
    await transfers
      .setFlag('location', pair, true)
      .catch(error => AppLogger.w(`Failed to persist locationTransferred flag after manual edit: ${error}`))
  }
  // The second argument tells whether the flags come from the store's record or only from the
  // camera.
  const parts = getDeviceReplacementProgress(record ?? {}, serverRecord !== undefined)
  const results = Object.values(parts)
  // An undecided part outranks a failed one here, but not in the badge. With settings true,
  // location `false` and media undefined, `progress` is `onTheWay` while the badge already shows
  // `error`. `success` needs all parts to be true.
  const progress = results.includes(undefined) ? 'onTheWay' : results.includes(false) ? 'failed' : 'done'
  const badge = results.includes(false) ? 'error' : progress === 'done' ? 'success' : undefined
  // Both sources can name the old device. The record from the store still does so when the camera
  // no longer has an active replacement.
  const old = useReplacedDevice(replacement?.oldDevicePhysicalId ?? serverRecord?.oldPhysicalDeviceIdentifier)
  // Settings whose possible values aren't known for the new model aren't copied.
  const isOtherModel = old !== undefined && old.model !== camera.model
  // Builds the card of a part that can be retried. Media has no retry, so its card is written out
  // below. Copied settings get the `checkSettings` text instead of the usual one if the models
  // differ.
  const renderPart = (name: CopiedDeviceDataKind, icon: typeof MapPin, more?: ReactNode) => (
    <DeviceSetupStepCard
      icon={icon}
      title={texts[name]}
      isDone={parts[name] === true}
      statusText={name === 'settings' && parts.settings && isOtherModel ? texts.checkSettings : stateText(parts[name])}
    >
      {parts[name] === false && (
        <Button look="outlined" isWorking={retrying === name} onClick={() => void retry(name)}>
          {commonTexts.actionTryAgain}
        </Button>
      )}
      {more}
    </DeviceSetupStepCard>
  )
  // While the old device isn't found, the heading shows just the new name and the models count as
  // equal. A photo count of 0 or undefined gives the general media title.
  return (
    <PageFrame
      title={texts.title}
      bottom={
        <Button look="filled" onClick={() => void finish()}>
          {onboardingTexts.setup.finish}
        </Button>
      }
    >
      <div className={styles.page}>
        <CameraSeriesIconWidget model={camera.model} {...(badge && { badge })} />
        <p className={text.headlineSmall}>{old ? texts.from(old.name, camera.name) : camera.name}</p>
        <p className={`${styles.tip} ${text.bodyMedium}`} role="status">
          {texts.course[progress === 'done' && isOtherModel ? 'doneToOtherModel' : progress]}
        </p>
        {renderPart(
          'settings',
          SlidersHorizontal,
          parts.settings && old && <ViewImportedSettingsButton camera={camera} old={old} />,
        )}
        {renderPart(
          'location',
          MapPin,
          parts.location !== undefined && (
            <Button look="outlined" onClick={() => void setLocationManually()}>
              {parts.location ? onboardingTexts.setup.placeChange : texts.placeByHand}
            </Button>
          ),
        )}
        <DeviceSetupStepCard
          icon={Images}
          title={count ? texts.photos(count) : texts.media}
          isDone={parts.media === true}
          statusText={parts.media === false ? texts.mediaFailed : stateText(parts.media)}
        />
      </div>
    </PageFrame>
  )
}
