import { Bell, BellOff, ListTree } from 'lucide-react'
import { useEffect, useState } from 'react'
import { useStoredServerData } from '../../../cloud/use_server_data'
import { AnalyticsUseCase } from '../../../diagnostics/analytics_use_case'
import { AppLogger } from '../../../diagnostics/app_logger'
import { CamerasBloc } from '../../../domain/devices/cameras_bloc'
import { CamerasGroupUseCase } from '../../../domain/devices/cameras_group_use_case'
import { LocalCamerasUseCase } from '../../../domain/devices/stored_on_phone/local_cameras_use_case'
import { useDeviceList } from '../../../domain/devices/use_device'
import { UserSettingsUseCase } from '../../../domain/session/user_settings_use_case'
import type { AppFailure } from '../../../kernel/failure'
import { Feedback } from '../../../kernel/feedback'
import { useDependency } from '../../../kernel/page_context'
import {
  createLoadedState,
  createLoadFailedState,
  createLoadingState,
  type Loadable,
  useObservableValue,
  withStoredData,
} from '../../../kernel/state'
import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import { getMissingStepBeforeNotifications } from '../../../platform/iphone_home_screen'
import { AppLifeCycle } from '../../../platform/life_cycle'
import { NotificationPermissionService } from '../../../platform/notification_permission_service'
import text from '../../../theme/text.module.css'
import { waitForResultOrTimeout } from '../../../utils/wait_for_result_or_timeout'
import { ModeBanner } from '../../../widgets/frames/demo_mode_banner'
import { PageFrame } from '../../../widgets/frames/page_frame'
import { PageTabs } from '../../../widgets/frames/page_tabs'
import { useBackNavigationAnalytics } from '../../../widgets/frames/use_back_navigation_analytics'
import { SwitchRow } from '../../../widgets/setting_rows/switch_row'
import { LoadableRowsView } from '../../../widgets/states/loadable_rows_view'
import {
  CenteredLoadingSpinner,
  createTryAgainAction,
  PlaceholderWidget,
} from '../../../widgets/states/placeholders_and_shimmering_skeletons'
import { Button } from '../../../widgets/touch/button'
import { accountTexts as texts } from '../account_texts'
import {
  getTrailCameras,
  groupCamerasForNotificationSettings,
  type NotificationCameraGroup,
  NotificationSettingsBloc,
} from './notification_settings_bloc'
import styles from './notification_settings_page.module.css'

/** Turns notifications on or off for each camera or group. */
export default function NotificationSettingsPage() {
  const [isGranted, requestPermission] = usePermission()
  const missingStep = getMissingStepBeforeNotifications()
  useBackNavigationAnalytics('Notification Settings_back')
  return (
    <PageFrame
      title={texts.notificationSettingTitle}
      banner={<ModeBanner />}
      content="fills"
      bottom={
        !isGranted && (
          <div className={styles.banner} role="status">
            <p className={text.bodyMedium}>
              {missingStep ? texts.stepsBeforeNotifications[missingStep] : texts.notificationPermissionText}
            </p>
            {!missingStep && <Button onClick={requestPermission}>{texts.actionAllow}</Button>}
          </div>
        )
      }
    >
      <div className={styles.content} inert={!isGranted}>
        <Content />
      </div>
    </PageFrame>
  )
}

const permissionDelayMs = 300
const permissionTimeoutMs = 30_000

/** Whether the app has the permission for notifications, and a function that requests it. */
function usePermission(): readonly [boolean, () => void] {
  const permission = useDependency(NotificationPermissionService)
  const feedback = useDependency(Feedback)
  const lifeCycle = useDependency(AppLifeCycle)
  const [isGranted, setIsGranted] = useState(permission.isGranted)
  useEffect(() => {
    let timer: ReturnType<typeof setTimeout> | undefined
    const update = () => void permission.refresh().then(() => setIsGranted(permission.isGranted))
    const visits = lifeCycle.state.subscribe(state => {
      clearTimeout(timer)
      // The user may return from the phone's settings, which take a moment to apply a change.
      if (state === 'resumed') timer = setTimeout(update, permissionDelayMs)
    })
    return () => {
      clearTimeout(timer)
      visits.unsubscribe()
    }
  }, [permission, lifeCycle])
  const ask = async () => {
    try {
      // Limit the waiting time: after a permanent refusal, phones don't ask the user again, and some browsers never
      // respond.
      await waitForResultOrTimeout(permission.request(), permissionTimeoutMs)
    } catch (error) {
      AppLogger.w(`Failed to check notification permission ${error}`)
    }
    setIsGranted(permission.isGranted)
    if (!permission.isGranted) feedback.showMessage(texts.notificationsDenied, { staticText: true })
  }
  return [isGranted, () => void ask()]
}

/** The error message if a change fails after the user has left the page or its tab. */
const explainLate = ({ kind }: AppFailure) =>
  kind === 'unclear' ? texts.notificationUpdateUnclear : texts.notificationUpdateFailed

function Content() {
  const analytics = useDependency(AnalyticsUseCase)
  const userSettings = useDependency(UserSettingsUseCase)
  const { status, data: settings } = useStoredServerData(userSettings.request, userSettings.settings)
  const [tab, setTab] = useState<'devices' | 'groups'>('devices')
  if (!settings) {
    const action = createTryAgainAction(() => void userSettings.request.reload())
    return status === 'failed' ? (
      <PlaceholderWidget title={texts.settingsLoadFailed} image={Bell} action={action} />
    ) : (
      <CenteredLoadingSpinner />
    )
  }
  const hasPush = settings.isPushNotificationEnabled === true
  return (
    <>
      <div className={styles.account}>
        <SwitchRow
          name={texts.pushNotifications}
          isOn={hasPush}
          onChange={isOn => {
            analytics.track(isOn ? 'Push Notification_On' : 'Push Notification_Off')
            return userSettings.setPushNotifications(isOn)
          }}
          explainLate={explainLate}
          testId="notifications_push"
        />
      </div>
      <div className={styles.tabs} inert={!hasPush}>
        <PageTabs
          tabs={[
            { key: 'devices', title: texts.notificationSettingByDevice, content: <Devices /> },
            { key: 'groups', title: texts.notificationSettingByGroup, content: <Groups /> },
          ]}
          shown={tab}
          onShow={setTab}
        />
      </div>
    </>
  )
}

/**
 * Returns data about the user's devices, including changes that are being sent. While the devices are reloaded, returns
 * the previous data.
 */
function useDeviceData<T>(read: (cameras: readonly AppCameraModel[]) => T): Loadable<T> {
  const container = useDeviceList()
  const bloc = useDependency(NotificationSettingsBloc)
  useObservableValue(bloc.pendingChanges)
  if (container.data) return createLoadedState(read(bloc.applyPendingChanges(container.data.cameras)))
  return container.status === 'failed' ? createLoadFailedState(container.error) : createLoadingState()
}

function Devices() {
  const cameras = useDependency(CamerasBloc)
  const bloc = useDependency(NotificationSettingsBloc)
  const analytics = useDependency(AnalyticsUseCase)
  const devices = useDeviceData(getTrailCameras)
  const change = ({ id, model }: AppCameraModel, isOn: boolean) => {
    const properties = { 'Device Model ID': Number(model) || '', Action: isOn ? 'ON' : 'OFF' }
    analytics.track('Push Notification_By Device', properties)
    return bloc.setDevices([id], isOn)
  }
  return (
    <LoadableRowsView
      value={devices}
      failed={texts.camerasLoadError}
      image={BellOff}
      onRetry={() => void cameras.request.reload()}
      empty={{ title: texts.noDeviceFound }}
    >
      {all => (
        <>
          <AllButtons
            what="Device"
            areOn={all.map(({ isDeviceNotificationEnabled }) => isDeviceNotificationEnabled === true)}
            onAll={isOn =>
              bloc.setDevices(
                all.map(({ id }) => id),
                isOn,
              )
            }
          />
          {all.map(camera => (
            <SwitchRow
              key={camera.id}
              name={camera.name}
              isOn={camera.isDeviceNotificationEnabled === true}
              onChange={isOn => change(camera, isOn)}
              explainLate={explainLate}
            />
          ))}
        </>
      )}
    </LoadableRowsView>
  )
}

function Groups() {
  const cameras = useDependency(CamerasBloc)
  const devices = useDependency(LocalCamerasUseCase)
  const bloc = useDependency(NotificationSettingsBloc)
  const analytics = useDependency(AnalyticsUseCase)
  const feedback = useDependency(Feedback)
  const groupsRequest = useDependency(CamerasGroupUseCase).request
  const loadedGroups = useStoredServerData(groupsRequest, devices.groups.records)
  const getGroups = () =>
    groupCamerasForNotificationSettings(
      devices.groups.records.value ?? [],
      bloc.applyPendingChanges(devices.cameras.records.value ?? []),
      texts.ungrouped,
    )
  const groupsOfDevices = useDeviceData(all =>
    groupCamerasForNotificationSettings(loadedGroups.data ?? [], all, texts.ungrouped),
  )
  const groups =
    loadedGroups.data || groupsOfDevices.status === 'failed'
      ? groupsOfDevices
      : withStoredData<readonly NotificationCameraGroup[]>(loadedGroups, undefined)
  const reload = () => {
    void cameras.request.reload()
    void groupsRequest.reload()
  }

  const change = async ({ id, devices }: NotificationCameraGroup, isOn: boolean) => {
    analytics.track('Push Notification_By Group', { Action: isOn ? 'ON' : 'OFF' })
    const others = getGroups().filter(other => other.id !== id && other.isOn)
    await bloc.setDevices(devices, isOn)
    const isAnyOff = getGroups().some(group => !group.isOn && others.some(other => other.id === group.id))
    if (!isOn && isAnyOff) feedback.showMessage(texts.notificationGroupSharedDevicesWarning)
  }
  return (
    <LoadableRowsView
      value={groups}
      failed={texts.cameraGroupUnableToLoadCameraGroupsTitle}
      image={ListTree}
      onRetry={reload}
      empty={{ title: texts.cameraGroupNoGroupsMessage.title, message: texts.cameraGroupNoGroupsMessage.subtitle }}
    >
      {all => (
        <>
          <AllButtons
            what="Group"
            areOn={all.filter(({ devices }) => devices.length > 0).map(({ isOn }) => isOn)}
            onAll={isOn =>
              bloc.setDevices(
                all.flatMap(({ devices }) => devices),
                isOn,
              )
            }
          />
          {all.map(group => (
            <SwitchRow
              key={group.id}
              name={group.name}
              isOn={group.isOn}
              isEnabled={group.devices.length > 0}
              onChange={isOn => change(group, isOn)}
              explainLate={explainLate}
            />
          ))}
        </>
      )}
    </LoadableRowsView>
  )
}

interface AllButtonsProps {
  readonly what: 'Device' | 'Group'
  readonly areOn: readonly boolean[]
  readonly onAll: (isOn: boolean) => Promise<void>
}

function AllButtons({ what, areOn, onAll }: AllButtonsProps) {
  const analytics = useDependency(AnalyticsUseCase)
  const feedback = useDependency(Feedback)
  const turnAll = async (isOn: boolean) => {
    analytics.track(`Push Notification_By ${what}_${isOn ? 'Select All' : 'Deselect All'}`)
    await feedback.change(onAll(isOn), {
      done: isOn ? texts.notificationsAllOn : texts.notificationsAllOff,
      failed: texts.notificationUpdateFailed,
    })
  }
  return (
    <div className={styles.all}>
      <Button disabled={areOn.every(isOn => !isOn)} onClick={() => void turnAll(false)}>
        {texts.notificationSettingsDeselectAll}
      </Button>
      <Button disabled={areOn.every(isOn => isOn)} onClick={() => void turnAll(true)}>
        {texts.notificationSettingsSelectAll}
      </Button>
    </div>
  )
}
