/*
 * Renders the device tab: an app bar and a banner, and below them the list, an error placeholder
 * or a skeleton. Data wins over status, so a failed refresh leaves the former list on screen, and
 * the error placeholder shows only when there is nothing to list. The list part turns the
 * container, the view mode and the stored ids of collapsed groups into rows. The selected group
 * goes through the bloc and the collapsed ones through the preference store, so neither is state
 * of these components. The remaining hooks start polling, startup prompts and the release of the
 * launch screen.
 */
import { CameraOff, Plus } from 'lucide-react'
import { useCallback, useEffect, useMemo, useRef, useState } from 'react'
import { useStoredServerData } from '../../cloud/use_server_data'
import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import {
  type CameraListRow,
  createCameraListRows,
  type GroupContainer,
} from '../../domain/devices/cameras_and_selected_groups'
import { CamerasBloc } from '../../domain/devices/cameras_bloc'
import { CamerasGroupUseCase } from '../../domain/devices/cameras_group_use_case'
import { deviceAnalyticsProperties } from '../../domain/devices/device_analytics_properties'
import { devicesTexts } from '../../domain/devices/devices_texts'
import { SharedDevicesPoller } from '../../domain/devices/shared_devices_poller'
import { LocalCamerasUseCase } from '../../domain/devices/stored_on_phone/local_cameras_use_case'
import { useDeviceList } from '../../domain/devices/use_device'
import { DeviceListScrollTarget } from '../../domain/home/device_list_scroll_target'
import type { CamerasPageCommandArg } from '../../domain/home/startup_prompt'
import { commonTexts } from '../../kernel/common_texts'
import { Feedback } from '../../kernel/feedback'
import { createLazyComponent } from '../../kernel/lazy_component'
import { useDependency } from '../../kernel/page_context'
import type { PageProps } from '../../kernel/route'
import { type Loadable, useObservableValue } from '../../kernel/state'
import { getTestIdAttributes } from '../../kernel/test_attributes'
import { NetworkImageLoader } from '../../media/network_image_loader'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import type { CameraGroupModel } from '../../models/camera/camera_group_model'
import { deviceTypeOf } from '../../models/camera/device_kind'
import { LaunchScreenController } from '../../platform/launch_screen_controller'
import { camerasViewMode } from '../../storage/display_preferences'
import { PreferenceStore, useStoredPreference } from '../../storage/preference_store'
import { ModeBanner } from '../../widgets/frames/demo_mode_banner'
import { Logo } from '../../widgets/frames/logo'
import { SkipOverListButton } from '../../widgets/frames/skip_over_list_button'
import { OnboardingCoachMarks } from '../../widgets/guidance/onboarding_coach_marks'
import { ReceivedDeviceShareInviteList } from '../../widgets/sharing/received_device_share_invite_list'
import {
  createTryAgainAction,
  PlaceholderWidget,
  ShaderProgressWidget,
} from '../../widgets/states/placeholders_and_shimmering_skeletons'
import { IconButton } from '../../widgets/touch/button'
import { PullToRefresh } from '../../widgets/touch/pull_to_refresh'
import { useOpenAddDevicePage } from '../onboarding/onboarding_api'
import { CameraImageCacheManager } from './camera_image_cache_manager'
import styles from './cameras_page.module.css'
import { camerasTexts as texts } from './cameras_texts'
import { InboxButton } from './inbox_button'
import { CameraGroupChips } from './list/camera_group_chips'
import { CameraList } from './list/camera_list'
import { CameraListScrollPosition } from './list/camera_list_scroll_position'
import { DeerProfileBannerSection } from './list/deer_profile_banner_section'
import { getDefaultExpandedDeviceId } from './list/expanded_cards'
import { collapsedCameraGroupIds, getCameraListViewMode } from './list/view_modes'
import { StartupPromptSequence } from './startup_prompts/startup_prompt_sequence'
import { useStartupPrompts } from './startup_prompts/use_startup_prompts'
import { SupportChatButton } from './support_chat_button'
import { useDevicePolling } from './use_device_polling'

const ViewModeSheet = createLazyComponent(() => import('./list/cameras_view_mode_sheet'))

/** The launch screen disappears after this time at the latest, even if the cached devices haven't been read yet. */
const cacheTimeoutMs = 700
/**
 * How often to check for changes of shared devices, since other users can share or unshare them at any time. If
 * notifications are turned on, the app learns about these changes immediately.
 */
const sharingIntervalMs = 300_000

/** The first tab: the list of the user's devices with their status. */
export default function CamerasPage({ argument: from }: PageProps<CamerasPageCommandArg | undefined>) {
  // `data` being undefined means that no list is known yet. An account without devices does have
  // data, with an empty `cameras`, and gets the empty state instead of the skeleton.
  const { status, data } = useDeviceList()
  // Preloads the photos of all devices as soon as the list of devices is loaded.
  useDependency(CameraImageCacheManager)

  useReportOutdatedList(status, data !== undefined)
  const sharedDevicesPoller = useDependency(SharedDevicesPoller)
  // What `watch` returns becomes the effect's cleanup, so it has to be a function that ends the
  // watching.
  useEffect(() => sharedDevicesPoller.watch(sharingIntervalMs), [sharedDevicesPoller])
  useDevicePolling()
  // The prompts go by the status, not by `data`: devices can already be on screen while the status
  // is still loading or has failed, and that doesn't count as loaded.
  useStartupPrompts(status === 'ready', from)

  // A failure counts as content too. Otherwise the launch screen would cover the error placeholder
  // until the timeout.
  const hasContent = data !== undefined || status === 'failed'
  // Devices that arrive after 200 ms flip `hasContent`: the cleanup cancels the 700 ms timer, and
  // a new one with 0 ms releases the screen at once. If nothing arrives, the first timer fires at
  // 700 ms.
  useEffect(() => {
    const timer = setTimeout(() => LaunchScreenController.release(), hasContent ? 0 : cacheTimeoutMs)
    return () => clearTimeout(timer)
  }, [hasContent])

  return (
    <main className={styles.page}>
      <CamerasAppBar />
      <ModeBanner />
      {data ? <Devices container={data} /> : status === 'failed' ? <LoadError /> : <Skeleton />}
    </main>
  )
}

/** Tells the user that the devices couldn't be refreshed. Automatic retries that fail again aren't reported. */
function useReportOutdatedList(status: Loadable<unknown>['status'], hasData: boolean): void {
  const feedback = useDependency(Feedback)
  const bloc = useDependency(CamerasBloc)
  useEffect(() => {
    // Without data the page shows the error placeholder, which already tells of the failure, so a
    // message would say it twice.
    if (status !== 'failed' || !hasData || bloc.isFailureReported) return
    // The flag sits on the bloc and not in a ref, so opening the page again doesn't repeat the
    // report. It is set before the check below: a failure that is held back because another
    // message is visible counts as reported and isn't made up for later.
    bloc.isFailureReported = true
    // Don't replace a visible message: it may be about the user's last action, which is more important.
    if (feedback.messages.value.length === 0) feedback.showMessage(devicesTexts.refreshError, { type: 'error' })
  }, [status, hasData, feedback, bloc])
}

/**
 * The mode in effect comes from the stored choice and the number of devices together, with 0
 * standing in until there is data. The app bar and the list both call this, so the icon and the
 * layout can't disagree.
 */
function useViewMode() {
  const count = useObservableValue(useDependency(CamerasBloc).container, ({ data }) => data?.cameras.length ?? 0)
  return getCameraListViewMode(useStoredPreference(camerasViewMode)[0], count)
}

function CamerasAppBar() {
  const feedback = useDependency(Feedback)
  const analytics = useDependency(AnalyticsUseCase)
  // Only the setter is taken here. The mode to display comes from `useViewMode`, since the stored
  // choice alone doesn't settle it.
  const [, setMode] = useStoredPreference(camerasViewMode)
  const { mode, icon } = useViewMode()
  const addDevice = useTrackedAddDevice()
  // Lets the coach mark find the button it points at. The marks are mounted only when the startup
  // prompts are over, so that they don't compete with them.
  const addButton = useRef<HTMLButtonElement>(null)
  const areStartupPromptsOver = useObservableValue(useDependency(StartupPromptSequence).isOver)

  const choose = async () => {
    const chosen = await feedback.sheet(ViewModeSheet, mode)
    // Closing the sheet gives nothing, and picking the mode already in effect changes nothing;
    // neither is tracked or stored.
    if (!chosen || chosen === mode) return
    analytics.track('Device View Switch', { 'Type of View': chosen })
    setMode(chosen)
  }
  return (
    <header className={styles.bar}>
      <IconButton
        icon={icon}
        aria-label={texts.viewMode}
        onClick={() => void choose()}
        {...getTestIdAttributes('deviceList_view_mode')}
      />
      <SupportChatButton />
      <h1 className={styles.logo} {...getTestIdAttributes('deviceList_logo', { label: commonTexts.appName })}>
        <Logo size={40} />
      </h1>
      <InboxButton />
      <IconButton
        ref={addButton}
        icon={Plus}
        aria-label={texts.addDevice}
        onClick={addDevice}
        iconKey="deviceList_add"
        {...getTestIdAttributes('deviceList_add_device')}
      />
      {areStartupPromptsOver && (
        <OnboardingCoachMarks segment="home" marks={[{ control: addButton, ...texts.coachmarkHomeAddDevice }]} />
      )}
    </header>
  )
}

/**
 * Shared by the plus button and the empty list, so that both ways of adding a device are counted
 * alike. The event is sent before the page opens.
 */
function useTrackedAddDevice(): () => void {
  const analytics = useDependency(AnalyticsUseCase)
  const addDevice = useOpenAddDevicePage()
  return () => {
    analytics.track('Device Onboarding')
    addDevice()
  }
}

/**
 * Rows can also be something other than a camera and then have no `camera` to compare, hence the
 * check of `kind` first.
 */
const isRowOf = (row: CameraListRow, id: string | undefined) => row.kind === 'camera' && row.camera.id === id

function Devices({ container }: { container: GroupContainer }) {
  const bloc = useDependency(CamerasBloc)
  const scrollPosition = useDependency(CameraListScrollPosition)
  const feedback = useDependency(Feedback)
  const images = useDependency(NetworkImageLoader)
  const addDevice = useTrackedAddDevice()
  const preferences = useDependency(PreferenceStore)
  const collapsedGroupIds = useObservableValue(preferences.of(collapsedCameraGroupIds))
  const { layout, isGrouped } = useViewMode()
  const groups = useDependency(CamerasGroupUseCase)
  const { records: cachedGroups } = useDependency(LocalCamerasUseCase).groups
  const { status: groupsStatus, data: groupsData } = useStoredServerData(groups.request, cachedGroups)
  // Groups read from the phone are good enough: a failed request matters only when there are none
  // of those either.
  const areGroupsMissing = groupsStatus === 'failed' && !groupsData
  // In an ungrouped view missing groups go unnoticed, so nothing is said. Since `isGrouped` is a
  // dependency, the message does come when the user switches to a grouped view later.
  useEffect(() => {
    if (isGrouped && areGroupsMissing) feedback.showMessage(texts.cameraLoadGroupsError, { type: 'error' })
  }, [isGrouped, areGroupsMissing, feedback])
  // The effect below depends on `rows`, so a new array on each render would run it each time as
  // well.
  const rows = useMemo(
    () => createCameraListRows(container, isGrouped, collapsedGroupIds),
    [container, isGrouped, collapsedGroupIds],
  )
  const scrollTargetId = useObservableValue(useDependency(DeviceListScrollTarget).deviceId)
  // Brings the device that should be scrolled to back into the rows. Dropping the selection and
  // expanding the group both lead to new rows, which run this effect again; once the device has a
  // row, `isHidden` is false and it stops. An id that isn't in the container, or no id, changes
  // nothing.
  useEffect(() => {
    // Make sure that the device is visible: its group may be collapsed or not selected.
    const isHidden =
      container.cameras.some(({ id }) => id === scrollTargetId) && !rows.some(row => isRowOf(row, scrollTargetId))
    if (!isHidden) return
    if (container.selectedGroups.length > 0) bloc.selectGroup()
    // Takes the first group that holds the device; if it is in several, the others stay collapsed.
    const group = container.allGroups.find(({ devices }) => devices.includes(scrollTargetId ?? ''))
    // For a device in no group `group?.id` is undefined, which equals none of the stored ids, so
    // all of them are kept.
    preferences.change(collapsedCameraGroupIds, ids => ids.filter(id => id !== group?.id))
  }, [scrollTargetId, rows, container, bloc, preferences])
  // The one element that scrolls, shared by the skip button, the list and pull-to-refresh.
  const scroller = useRef<HTMLDivElement>(null)
  const analytics = useDependency(AnalyticsUseCase)
  const trackOpening = useCallback(
    (camera: AppCameraModel) => {
      // Opening a device of another type isn't tracked.
      if (deviceTypeOf(camera.model) !== 'camera') return
      analytics.track('Homepage_Device Selected', deviceAnalyticsProperties(camera, { isUserTypeRequired: true }))
    },
    [analytics],
  )
  // Invites and the banner lie above the list in the same scroller and report their heights. The
  // list gets the sum: with 120 px of invites and an 80 px banner, `invitesPx` is 200.
  const [invitesPx, setInvitesPx] = useState(0)
  const [deerPx, setDeerPx] = useState(0)
  // Works from the ids the store passes in, not from those of the last render, so the callback
  // stays the same when groups change. Toggling `a` in [a, b] leaves [b]; toggling it again gives
  // [b, a].
  const toggle = useCallback(
    ({ id }: CameraGroupModel) =>
      preferences.change(collapsedCameraGroupIds, ids =>
        ids.includes(id) ? ids.filter(other => other !== id) : [...ids, id],
      ),
    [preferences],
  )
  // Pulling clears the old message first, so that one seen afterwards belongs to this attempt.
  // Pictures are told to refresh only after both requests have ended, and the returned promise
  // lets the pull indicator know when that is.
  const refresh = async () => {
    feedback.clearMessage()
    await Promise.all([bloc.request.refresh(), groups.request.refresh()])
    images.refreshes.next()
  }
  // Runs when a picture in the list has expired. Unlike pulling, it calls `load` instead of
  // `refresh` and leaves the groups, the message and the other pictures alone.
  const refreshStaleList = useCallback(() => void bloc.request.load(), [bloc])

  // Without devices, the invites, the banner and pulling down remain, so a first device can still
  // turn up here. Only the list, its chips and the skip button give way to the placeholder.
  return (
    <div className={styles.content}>
      {container.cameras.length > 0 && <SkipOverListButton list={scroller} />}
      <div ref={scroller} className={styles.scroller} data-testid="camerasPage-list-container">
        <ReceivedDeviceShareInviteList onHeight={setInvitesPx} />
        <DeerProfileBannerSection onHeight={setDeerPx} />
        {container.cameras.length === 0 ? (
          <div className={styles.empty}>
            <PlaceholderWidget
              image={CameraOff}
              title={texts.camerasEmptyTitle}
              message={texts.camerasEmptyHint}
              action={{ label: texts.addDevice, onTap: addDevice }}
            />
          </div>
        ) : (
          <>
            {isGrouped && <CameraGroupChips container={container} onSelected={group => bloc.selectGroup(group)} />}
            <CameraList
              scroller={scroller}
              rows={rows}
              openId={getDefaultExpandedDeviceId(container.cameras)}
              layout={layout}
              hasAllGroups={container.selectedGroups.length === 0}
              invitesPx={invitesPx + deerPx}
              place={scrollPosition}
              onOpen={trackOpening}
              onToggle={toggle}
              onImageExpired={refreshStaleList}
            />
          </>
        )}
      </div>
      <PullToRefresh scroller={scroller} onRefresh={refresh} />
    </div>
  )
}

/**
 * Needs no state of its own: as soon as the status is no longer failed or data arrives, the page
 * replaces it.
 */
function LoadError() {
  const bloc = useDependency(CamerasBloc)
  return (
    <PlaceholderWidget
      image={CameraOff}
      title={texts.camerasLoadError}
      message={texts.camerasLoadErrorHint}
      action={createTryAgainAction(() => void bloc.request.reload())}
    />
  )
}

/**
 * The numbers serve as React keys; how many there are decides how many blocks are drawn.
 */
const blocks = [1, 2, 3, 4, 5, 6, 7, 8]

const retryAfterMs = 15_000

/**
 * Placeholder while the devices are loading. Outdoors the response may never arrive, so after a while the user can
 * retry.
 */
function Skeleton() {
  const bloc = useDependency(CamerasBloc)
  const [isLate, setIsLate] = useState(false)
  // Going back to not late arms a new timer, so each retry gets a full 15 seconds. If the devices
  // come sooner, the skeleton is unmounted and the cleanup drops the timer.
  useEffect(() => {
    if (isLate) return
    const timer = setTimeout(() => setIsLate(true), retryAfterMs)
    return () => clearTimeout(timer)
  }, [isLate])
  // The reset has to be done by hand: while the list keeps loading this component stays mounted,
  // and the late notice would otherwise remain after the tap.
  const retry = () => {
    setIsLate(false)
    void bloc.request.reload()
  }
  if (isLate) {
    return (
      <PlaceholderWidget
        image={CameraOff}
        title={texts.camerasLate}
        message={texts.camerasLateHint}
        action={createTryAgainAction(retry)}
      />
    )
  }
  // The blocks hold no text, so the role and the label are what a screen reader has to go by.
  return (
    <div className={styles.skeleton} role="progressbar" aria-label={commonTexts.loading}>
      <ShaderProgressWidget>
        {blocks.map(block => (
          <div key={block} className={styles.block} />
        ))}
      </ShaderProgressWidget>
    </div>
  )
}
