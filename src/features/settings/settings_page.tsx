import { useDeferredValue, useEffect, useMemo, useRef, useState } from 'react'
import { ConnectivityUseCase } from '../../cloud/connectivity_use_case'
import { useServerData, useStoredServerData } from '../../cloud/use_server_data'
import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { combineDeviceWithSettings, isSettingShown, type Settings } from '../../domain/devices/settings/settings'
import { LocalCamerasUseCase } from '../../domain/devices/stored_on_phone/local_cameras_use_case'
import { useClosePageWithDevice } from '../../domain/devices/use_device'
import { Feedback } from '../../kernel/feedback'
import { useDependency, usePageLeaveGuard } from '../../kernel/page_context'
import type { PageProps } from '../../kernel/route'
import type { DependencyScope } from '../../kernel/scope'
import { useObservableValue } from '../../kernel/state'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import { hasPermission } from '../../models/camera/device_access_rights'
import { deviceTypeOf } from '../../models/camera/device_kind'
import text from '../../theme/text.module.css'
import { isDeepEqual } from '../../utils/is_deep_equal'
import { ConfirmationDialog } from '../../widgets/frames/confirmation_dialog'
import { ModeBanner } from '../../widgets/frames/demo_mode_banner'
import { PageFrame } from '../../widgets/frames/page_frame'
import { PageTabs } from '../../widgets/frames/page_tabs'
import { ErrorBar } from '../../widgets/states/loadable_view'
import { ShaderProgressWidget } from '../../widgets/states/placeholders_and_shimmering_skeletons'
import { AnimalDetectionSettingsGroup } from './animal_detection_settings_group'
import { CaptureSettingsGroup } from './capture_settings_group'
import { ConnectionAndStorageSettingsGroup } from './connection_and_storage_settings_group'
import { DeviceDetailsGroup, DeviceNameAndOwnerRows } from './device_details_group'
import { DeviceUploadSettingsGroup } from './device_upload_settings_group'
import { FeederSettingsGroup } from './feeder_settings_group'
import { GroupsAndSharingTab, useSharingTabAnalyticsTracker } from './groups_and_sharing_tab'
import { ReadOnlySettingRow } from './setting_rows'
import { settingsAnalyticsProperties } from './settings_analytics'
import { type DeviceSettingsAndUnappliedChanges, SettingsBloc } from './settings_bloc'
import styles from './settings_page.module.css'
import type { SettingsPageArgs, SettingsResult } from './settings_routes'
import { settingsTexts as texts } from './settings_texts'
import { TimeAndLocationSettingsGroup } from './time_and_location_settings_group'
import { DeviceSettingsContext, getDeviceTypeName, useDeviceSettingsContext } from './use_setting'

export const registerPageDependencies = (scope: DependencyScope, { camera }: SettingsPageArgs) =>
  scope.bind(SettingsBloc, SettingsBloc.make(camera))

/** The settings of one device. Each change is saved immediately. */
export default function SettingsPage({ close }: PageProps<SettingsPageArgs, SettingsResult>) {
  const bloc = useDependency(SettingsBloc)
  const devices = useDependency(LocalCamerasUseCase)
  const feedback = useDependency(Feedback)
  const [initialGroups] = useState(devices.groups.records.value)
  useEffect(() => bloc.startPolling(), [bloc])
  usePageLeaveGuard(async () => {
    // Before the page closes, take the focus from the current text field: that saves its text.
    if (document.activeElement instanceof HTMLElement) document.activeElement.blur()
    if (bloc.unsavedFields.size > 0 && !(await feedback.dialog(ConfirmationDialog, texts.discardTyped))) return false
    const groupsChanged = !isDeepEqual(initialGroups, devices.groups.records.value)
    close({ camera: bloc.camera.value, groupsChanged })
    return false
  })
  return (
    <PageFrame title={texts.title} banner={<ModeBanner />} content="fills">
      <Content />
    </PageFrame>
  )
}

/** Shows the device's details at once and its settings when they are loaded. */
function Content() {
  const bloc = useDependency(SettingsBloc)
  const camera = useObservableValue(bloc.camera)
  const { data: shown } = useStoredServerData(bloc.request, bloc.settings)
  const unsentDetails = useObservableValue(bloc.unsentDetails)
  const canChange = useObservableValue(useDependency(ConnectivityUseCase).networkStatus)
  useClosePageWithDevice(camera)
  const view = useMemo(() => {
    const device = combineDeviceWithSettings(camera, shown?.settings ?? {})
    const shows = (setting: Settings) => shown !== undefined && isSettingShown(setting, device)
    return { camera, shown, unsentDetails, canChange, device, shows }
  }, [camera, shown, unsentDetails, canChange])
  useTrackOpening(camera, shown)

  return (
    <DeviceSettingsContext value={view}>
      {hasPermission(camera, 'changeSettings') ? <Tabs /> : <ReadOnlySettings />}
    </DeviceSettingsContext>
  )
}

function Tabs() {
  const { camera } = useDeviceSettingsContext()
  const track = useSharingTabAnalyticsTracker()
  const extrasTitle = hasPermission(camera, 'viewSharedDevices') ? texts.extras : texts.groups.groups
  const [tab, setTab] = useState<'settings' | 'extras'>('settings')
  const show = (next: typeof tab) => {
    if (next === 'extras') track()
    setTab(next)
  }
  return (
    <PageTabs
      tabs={[
        { key: 'settings', title: texts.ownTab[deviceTypeOf(camera.model)], content: <DeviceSettings /> },
        { key: 'extras', title: extrasTitle, content: <Extras /> },
      ]}
      shown={tab}
      onShow={show}
    />
  )
}

function Extras() {
  const { canChange } = useDeviceSettingsContext()
  return (
    <>
      <p className={`${styles.note} ${text.bodyMedium}`} role="status">
        {!canChange && texts.offline(true)}
      </p>
      <GroupsAndSharingTab />
    </>
  )
}

/**
 * Shown if the user isn't allowed to change the settings of a shared device. The owner can withdraw this right while
 * the page is open.
 */
function ReadOnlySettings() {
  const { camera } = useDeviceSettingsContext()
  return (
    <div>
      <p className={`${styles.note} ${text.bodyMedium}`}>{texts.onlyToLookAt(getDeviceTypeName(camera))}</p>
      <GroupsAndSharingTab />
      {camera.email && <ReadOnlySettingRow name={texts.owner} value={camera.email} />}
    </div>
  )
}

function DeviceSettings() {
  const bloc = useDependency(SettingsBloc)
  const { status } = useServerData(bloc.request)
  const { camera, shown, canChange } = useDeviceSettingsContext()
  const hasRenderedFirst = useDeferredValue(true, false)
  return (
    <>
      <Note />
      <DeviceNameAndOwnerRows />
      {status === 'failed' && canChange && (
        <ErrorBar message={texts.settingsLoadFailed} onRetry={() => void bloc.request.reload()} />
      )}
      {!shown && status === 'loading' && <Skeleton />}
      {shown && canChange && bloc.canCopy && <p className={`${styles.hint} ${text.bodyMedium}`}>{texts.copyHint}</p>}
      {shown && <DeviceUploadSettingsGroup />}
      {shown && deviceTypeOf(camera.model) === 'feeder' && <FeederSettingsGroup />}
      {hasRenderedFirst && <FurtherGroups />}
    </>
  )
}

/** The settings further down the page. Rendered after the first rows, so that the page opens faster. */
function FurtherGroups() {
  const { shown } = useDeviceSettingsContext()
  return (
    <>
      {shown && <CaptureSettingsGroup />}
      {shown && <AnimalDetectionSettingsGroup />}
      {shown && <ConnectionAndStorageSettingsGroup />}
      <TimeAndLocationSettingsGroup />
      <DeviceDetailsGroup />
    </>
  )
}

/** A message that concerns all settings, for example while the phone is offline. */
function Note() {
  const { camera, shown, canChange } = useDeviceSettingsContext()
  const device = getDeviceTypeName(camera)
  const sentence = !canChange
    ? texts.offline(shown !== undefined)
    : shown?.status === 'pending' && shown.onTheWay.length === 0
      ? texts.allWaiting(device)
      : shown?.status === 'failed' && shown.refused.length === 0
        ? texts.allRefused(device)
        : undefined
  return (
    <p className={`${styles.note} ${text.bodyMedium}`} role="status">
      {sentence}
    </p>
  )
}

function useTrackOpening(camera: AppCameraModel, shown: DeviceSettingsAndUnappliedChanges | undefined): void {
  const analytics = useDependency(AnalyticsUseCase)
  const isTracked = useRef(false)
  useEffect(() => {
    if (isTracked.current || !shown) return
    isTracked.current = true
    analytics.track('Device Settings', settingsAnalyticsProperties(camera, shown.settings))
  }, [analytics, camera, shown])
}

const rows = Array.from({ length: 12 }, (_, index) => index)

function Skeleton() {
  return (
    <ShaderProgressWidget>
      {rows.map(row => (
        <div key={row} className={styles.block} />
      ))}
    </ShaderProgressWidget>
  )
}
