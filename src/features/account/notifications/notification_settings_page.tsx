import { Bell, BellOff, ListTree } from 'lucide-react'
import { useCallback, useEffect, useState } from 'react'
import { AnalyticsUseCase } from '../../../diagnostics/analytics_use_case'
import { AppLogger } from '../../../diagnostics/app_logger'
import { CamerasBloc } from '../../../domain/devices/cameras_bloc'
import { LocalCamerasUseCase } from '../../../domain/devices/local_cameras_use_case'
import { UserSettingsUseCase } from '../../../domain/session/user_settings_use_case'
import { AppFailure } from '../../../kernel/failure'
import { Feedback } from '../../../kernel/feedback'
import { useInstance, useIsOnTop } from '../../../kernel/page_context'
import type { Scope } from '../../../kernel/scope'
import { failed, type Loadable, loading, ready, useValue } from '../../../kernel/state'
import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import { LifeCycle } from '../../../platform/life_cycle'
import { NotificationPermission } from '../../../platform/notification_permission'
import text from '../../../theme/text.module.css'
import { withPatience } from '../../../utils/with_patience'
import { ModeBanner } from '../../../widgets/frames/mode_banner'
import { PageFrame } from '../../../widgets/frames/page_frame'
import { PageTabs } from '../../../widgets/frames/page_tabs'
import { useBackEvent } from '../../../widgets/frames/use_back_event'
import { SwitchRow } from '../../../widgets/setting_rows/switch_row'
import { LoadableRows } from '../../../widgets/states/loadable_rows'
import { LoadingView, PlaceholderWidget, tryAgain } from '../../../widgets/states/state_views'
import { Button } from '../../../widgets/touch/button'
import { accountTexts as texts } from '../account_texts'
import {
  type NotificationGroup,
  NotificationSettingsBloc,
  notifyingDevices,
  toNotificationGroups,
} from './notification_settings_bloc'
import styles from './notification_settings_page.module.css'

export const binds = (scope: Scope) => scope.bind(NotificationSettingsBloc, NotificationSettingsBloc.make)

/** Which cameras may make the phone ring, one by one or by group. */
export default function NotificationSettingsPage() {
  const [isGranted, askForLeave] = usePermission()
  useBackEvent('Notification Settings_back')
  return (
    <PageFrame
      title={texts.notificationSettingTitle}
      banner={<ModeBanner />}
      content="fills"
      bottom={
        !isGranted && (
          <div className={styles.banner} role="status">
            <p className={text.bodyMedium}>{texts.notificationPermissionText}</p>
            <Button onClick={askForLeave}>{texts.actionAllow}</Button>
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

const returnsWithinMs = 300
const answersWithinMs = 30_000

/** Whether the phone lets the app notify, and the way to its question. */
function usePermission(): readonly [boolean, () => void] {
  const permission = useInstance(NotificationPermission)
  const feedback = useInstance(Feedback)
  const lifeCycle = useInstance(LifeCycle)
  const [isGranted, setIsGranted] = useState(permission.isGranted)
  useEffect(() => {
    let timer: ReturnType<typeof setTimeout> | undefined
    const visits = lifeCycle.state.subscribe(state => {
      clearTimeout(timer)
      // It takes the phone a moment to know what was changed in its settings.
      if (state === 'resumed') timer = setTimeout(() => setIsGranted(permission.isGranted), returnsWithinMs)
    })
    return () => {
      clearTimeout(timer)
      visits.unsubscribe()
    }
  }, [permission, lifeCycle])
  const ask = async () => {
    try {
      // Who has refused for good isn't asked again. Some browsers never answer.
      await withPatience(permission.request(), answersWithinMs)
    } catch (error) {
      AppLogger.w(`Failed to check notification permission ${error}`)
    }
    setIsGranted(permission.isGranted)
    if (!permission.isGranted) feedback.showMessage(texts.notificationsDenied, { staticText: true })
  }
  return [isGranted, () => void ask()]
}

/** A row says how its change has ended. Who has left the page by then hears it as well. */
function useToldLate(): (change: Promise<void>) => Promise<void> {
  const feedback = useInstance(Feedback)
  const isOnTop = useIsOnTop()
  return change => {
    change.catch(error => {
      const { kind } = AppFailure.from(error)
      if (isOnTop() || kind === 'cancelled') return
      const words = kind === 'unclear' ? texts.notificationUpdateUnclear : texts.notificationUpdateFailed
      feedback.showMessage(words, { type: 'error', force: true })
    })
    return change
  }
}

function Content() {
  const analytics = useInstance(AnalyticsUseCase)
  const told = useToldLate()
  const userSettings = useInstance(UserSettingsUseCase)
  const settings = useValue(userSettings.settings)
  const [isFailed, setIsFailed] = useState(false)
  const [tab, setTab] = useState<'devices' | 'groups'>('devices')
  const load = useCallback(() => {
    setIsFailed(false)
    void userSettings.load().then(() => setIsFailed(userSettings.settings.value === undefined))
  }, [userSettings])
  useEffect(load, [load])
  if (!settings) {
    return isFailed ? (
      <PlaceholderWidget title={texts.settingsLoadFailed} image={Bell} action={tryAgain(load)} />
    ) : (
      <LoadingView />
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
            return told(userSettings.setPushNotifications(isOn))
          }}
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

/** Something of the user's devices; what is known of them shows while they are loaded anew. */
function useListed<T>(read: (cameras: readonly AppCameraModel[]) => T): Loadable<T> {
  const container = useValue(useInstance(CamerasBloc).container)
  if (container.data) return ready(read(container.data.cameras))
  return container.status === 'failed' ? failed(container.error) : loading()
}

function Devices() {
  const cameras = useInstance(CamerasBloc)
  const bloc = useInstance(NotificationSettingsBloc)
  const analytics = useInstance(AnalyticsUseCase)
  const told = useToldLate()
  const devices = useListed(notifyingDevices)
  const change = ({ id, model }: AppCameraModel, isOn: boolean) => {
    const about = { 'Device Model ID': Number(model) || '', Action: isOn ? 'ON' : 'OFF' }
    analytics.track('Push Notification_By Device', about)
    return told(bloc.setDevices([id], isOn))
  }
  return (
    <LoadableRows
      value={devices}
      failed={texts.camerasLoadError}
      image={BellOff}
      onRetry={() => void cameras.refresh()}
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
            />
          ))}
        </>
      )}
    </LoadableRows>
  )
}

function Groups() {
  const cameras = useInstance(CamerasBloc)
  const local = useInstance(LocalCamerasUseCase)
  const bloc = useInstance(NotificationSettingsBloc)
  const analytics = useInstance(AnalyticsUseCase)
  const feedback = useInstance(Feedback)
  const told = useToldLate()
  const known = useValue(local.groups.records)
  const areMissing = useValue(cameras.areGroupsMissing)
  const read = () =>
    toNotificationGroups(local.groups.records.value ?? [], local.cameras.records.value ?? [], texts.ungrouped)
  const listed = useListed(all => toNotificationGroups(known ?? [], all, texts.ungrouped))
  const missing = areMissing
    ? failed<readonly NotificationGroup[]>(new AppFailure('outage', 'No groups'))
    : loading<readonly NotificationGroup[]>()
  const groups = known || listed.status === 'failed' ? listed : missing

  const change = async ({ id, devices }: NotificationGroup, isOn: boolean) => {
    analytics.track('Push Notification_By Group', { Action: isOn ? 'ON' : 'OFF' })
    const others = read().filter(other => other.id !== id && other.isOn)
    await told(bloc.setDevices(devices, isOn))
    const isAnyOff = read().some(group => !group.isOn && others.some(other => other.id === group.id))
    if (!isOn && isAnyOff) feedback.showMessage(texts.notificationGroupSharedDevicesWarning)
  }
  return (
    <LoadableRows
      value={groups}
      failed={texts.cameraGroupUnableToLoadCameraGroupsTitle}
      image={ListTree}
      onRetry={() => void cameras.refresh()}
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
            />
          ))}
        </>
      )}
    </LoadableRows>
  )
}

interface AllButtonsProps {
  readonly what: 'Device' | 'Group'
  readonly areOn: readonly boolean[]
  readonly onAll: (isOn: boolean) => Promise<void>
}

function AllButtons({ what, areOn, onAll }: AllButtonsProps) {
  const analytics = useInstance(AnalyticsUseCase)
  const feedback = useInstance(Feedback)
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
