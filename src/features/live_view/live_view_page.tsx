import { X } from 'lucide-react'
import { use, useEffect, useEffectEvent, useRef } from 'react'
import { filter, firstValueFrom, skip, take, throttleTime } from 'rxjs'
import { CloudProvider } from '../../cloud/cloud_provider'
import { AppLogger } from '../../diagnostics/app_logger'
import { Gatekeeper } from '../../diagnostics/feature_flags/gatekeeper'
import { DeviceStatusesUseCase } from '../../domain/devices/device_statuses_use_case'
import { LiveViewAnalyticsUseCase } from '../../domain/live_view/live_view_analytics'
import { LiveViewDebugLogFiles } from '../../domain/live_view/live_view_debug_log_files'
import { LiveViewLowMinutesUseCase } from '../../domain/live_view/live_view_minutes'
import { LiveViewUseCase } from '../../domain/live_view/live_view_use_case'
import { UserSettingsUseCase } from '../../domain/session/user_settings_use_case'
import { commonTexts } from '../../kernel/common_texts'
import { Feedback } from '../../kernel/feedback'
import { PageStackEntryContext, useDependency, usePageLeaveGuard, useRouter } from '../../kernel/page_context'
import type { PageProps } from '../../kernel/route'
import type { DependencyGetter, DependencyScope } from '../../kernel/scope'
import { useObservableValue } from '../../kernel/state'
import { getTestIdAttributes } from '../../kernel/test_attributes'
import { is360Camera } from '../../models/camera/device_kind'
import { AppLifeCycle } from '../../platform/life_cycle'
import { keepPhoneScreenOn } from '../../platform/wake_lock'
import text from '../../theme/text.module.css'
import { FileSaver } from '../../widgets/sharing/file_saver'
import { Button, IconButton } from '../../widgets/touch/button'
import { LiveViewZoneBloc } from './camera_direction_zones/live_view_zone_bloc'
import { SwipeWithIndicator } from './camera_direction_zones/swipe_with_indicator'
import { CameraDirectionLabel, CameraDirectionPicker } from './camera_direction_zones/zone_controls'
import { CapturePhotoOrVideoButton, RecordingElapsedTime } from './capture_photo_or_video_button'
import { LiveSignalAndBatteryIcons } from './live_signal_and_battery_icons'
import styles from './live_view_page.module.css'
import { createLiveViewPageResult } from './live_view_result'
import type { LiveViewPageArgs, LiveViewPageResult } from './live_view_routes'
import { liveViewTexts as texts } from './live_view_texts'
import { LiveViewVideo } from './live_view_video'
import { LiveVideoStreamStore } from './session/live_video_stream_store'
import { LiveViewBloc } from './session/live_view_bloc'
import { LiveViewLogger, type LogUploadPolicy } from './session/live_view_logger'
import { LiveViewMetrics } from './session/live_view_metrics'
import type { LiveViewExitMethod } from './session/live_view_session_analytics'
import { LiveViewStatePoller } from './session/live_view_state_poller'
import { LiveViewStatisticsBloc } from './session/live_view_statistics_bloc'
import { LiveViewRecordingController } from './session/recording_controller'
import { LiveViewRtcConnection } from './session/rtc_connection'
import { createSignalingChannelFinder } from './session/signaling_client'
import { StillWatchingBanner } from './still_watching_banner'
import { LiveViewElapsedTime } from './timer_text'

const zoneNumbers = [1, 2, 3, 4, 5, 6]
const errorsThrottleMs = 1000

/** The live view of a camera. The user can take photos, record videos and turn a 360° camera to another direction. */
export default function LiveViewPage({ argument, close }: PageProps<LiveViewPageArgs, LiveViewPageResult>) {
  const { camera } = argument
  const bloc = useDependency(LiveViewBloc)
  const recording = useDependency(LiveViewRecordingController)
  const { isRendering } = useObservableValue(useDependency(LiveVideoStreamStore).state)
  const connection = useObservableValue(bloc.connectionState)
  const seconds = useObservableValue(bloc.timer.seconds)
  const video = useRef<HTMLVideoElement>(null)
  const save = useSaving()
  const zones = is360Camera(camera.model) ? zoneNumbers : []
  const hasZones = isRendering && zones.length > 0

  const leave = async (by: LiveViewExitMethod) => {
    if (recording.isRecording) void save(recording.stop(), texts.liveViewMessages.recordingSuccess)
    bloc.leave(by)
    const reason = await bloc.reasonByMinutes()
    close(reason === 'left5minutes' || reason === 'left10minutes' ? reason : undefined)
  }
  usePageLeaveGuard(async () => {
    // If the user presses "back" while the app asks whether they are still watching, the live view continues. Only the
    // question is closed.
    if (bloc.continuePrompt.banner.value.isShown) bloc.continuePrompt.confirm()
    else await leave('back')
    return false
  })
  // Has to come before `useSession`, which closes the page when the live view ends: the recording has to be saved
  // first.
  useUnfinishedRecording(save)
  useSession(argument, close, leave)

  return (
    <main className={styles.page} data-black data-zones={hasZones}>
      <h1 className={`${styles.name} ${text.titleMedium}`}>{camera.name}</h1>
      <IconButton
        icon={X}
        className={styles.close}
        aria-label={commonTexts.actionClose}
        onClick={() => void leave('close')}
        {...getTestIdAttributes('live_view_close')}
      />
      <div className={styles.time}>
        {isRendering && <LiveViewElapsedTime label={texts.liveViewTime} seconds={seconds} />}
      </div>
      <div className={styles.status}>
        <LiveSignalAndBatteryIcons camera={camera} />
      </div>
      <SwipeWithIndicator isEnabled={hasZones}>
        <LiveViewVideo camera={camera} video={video} isReconnecting={connection === 'reconnecting'} />
      </SwipeWithIndicator>
      {zones.length > 0 && <CameraDirectionPicker zones={zones} direction={camera.rotateAngle} isShown={hasZones} />}
      {hasZones && <CameraDirectionLabel zones={zones} />}
      <div className={styles.foot} data-foot>
        <Button
          look="outlined"
          className={styles.end}
          data-shown={connection === 'active'}
          disabled={connection !== 'active'}
          onClick={() => void leave('endButton')}
          {...getTestIdAttributes('live_view_end')}
        >
          {texts.liveViewEndButton}
        </Button>
        {isRendering && <RecordingElapsedTime />}
        {isRendering && <CapturePhotoOrVideoButton video={video} save={save} />}
      </div>
      <StillWatchingBanner />
    </main>
  )
}

/**
 * Starts the live view. Closes the page when the live view ends, another page covers it, or the app moves to the
 * background.
 */
function useSession(
  { camera }: LiveViewPageArgs,
  close: (result?: LiveViewPageResult) => void,
  leave: (by: LiveViewExitMethod) => Promise<void>,
): void {
  const bloc = useDependency(LiveViewBloc)
  const zones = useDependency(LiveViewZoneBloc)
  const lifeCycle = useDependency(AppLifeCycle)
  const feedback = useDependency(Feedback)
  const router = useRouter()
  const page = use(PageStackEntryContext)
  const closeNow = useEffectEvent(close)
  const leaveNow = useEffectEvent(leave)

  useEffect(() => {
    bloc.start()
    return keepPhoneScreenOn()
  }, [bloc])
  useEffect(() => {
    const isCovered = router.pages.pipe(
      filter(pages => page !== undefined && pages.includes(page) && pages.at(-1) !== page),
      take(1),
    )
    const subscription = isCovered.subscribe(() => void leaveNow('back'))
    return () => subscription.unsubscribe()
  }, [router, page])
  useEffect(() => {
    const subscription = bloc.ended.subscribe(reason => {
      if (reason) closeNow(createLiveViewPageResult(reason, camera, bloc.timer.seconds.value))
    })
    return () => subscription.unsubscribe()
  }, [bloc, camera])
  useEffect(() => {
    const subscription = lifeCycle.state.subscribe(state => {
      if (state !== 'resumed') void leaveNow('otherApp')
    })
    return () => subscription.unsubscribe()
  }, [lifeCycle])
  useEffect(() => {
    const subscription = zones.rotationErrors.pipe(throttleTime(errorsThrottleMs)).subscribe(() => {
      feedback.showMessage(texts.liveViewZoneSwitchingFailed, { type: 'error' })
      bloc.analytics.turnFailed(innerWidth > innerHeight ? 'Swipe' : 'Button')
    })
    return () => subscription.unsubscribe()
  }, [bloc, zones, feedback])
}

/**
 * Saves a recording that is interrupted by the end of the live view. The message about the recording appears after
 * the message about the live view. Also sends an analytics event when any recording ends.
 */
function useUnfinishedRecording(save: ShowMediaSaveResultFunction): void {
  const bloc = useDependency(LiveViewBloc)
  const recording = useDependency(LiveViewRecordingController)
  const { messages } = useDependency(Feedback)
  const saveNow = useEffectEvent(save)
  useEffect(() => {
    const saveWithLateMessage = (saving: Promise<boolean>) => {
      const messagesGone = () => firstValueFrom(messages.pipe(filter(shown => shown.length === 0)))
      void saveNow(saving.finally(messagesGone), texts.liveViewMessages.recordingSuccess)
    }
    const cutShortSubscription = recording.cutShort.subscribe(saveWithLateMessage)
    const endSubscription = bloc.ended.subscribe(
      reason => reason && recording.isRecording && saveWithLateMessage(recording.stop()),
    )
    const stops = recording.recording.pipe(
      skip(1),
      filter(isOn => !isOn),
    )
    const stopSubscription = stops.subscribe(() => bloc.analytics.capture('Video capture stop'))
    return () => {
      cutShortSubscription.unsubscribe()
      endSubscription.unsubscribe()
      stopSubscription.unsubscribe()
    }
  }, [bloc, recording, messages])
}

export type ShowMediaSaveResultFunction = (work: Promise<boolean>, success: string) => Promise<void>

/** Returns a function that waits until a photo or video is saved, and shows a message about the result. */
function useSaving(): ShowMediaSaveResultFunction {
  const feedback = useDependency(Feedback)
  return async (work, success) => {
    try {
      if (await work) feedback.showMessage(success, { type: 'successful' })
    } catch (error) {
      AppLogger.w(`LiveView: failed to save a photo or video: ${error}`)
      feedback.showMessage(texts.liveViewMessages.general, { type: 'error' })
    }
  }
}

function uploadsFor(get: DependencyGetter): LogUploadPolicy {
  if (get(UserSettingsUseCase).settings.value?.isLogsUploadingEnabled) return 'all'
  return get(Gatekeeper).isOn('liveviewLogUpload') ? 'failedSessions' : 'none'
}

export function registerPageDependencies(
  scope: DependencyScope,
  { camera, remainingSeconds, obstacle }: LiveViewPageArgs,
): void {
  scope
    .bind(LiveViewMetrics, () => new LiveViewMetrics())
    .bind(LiveViewLogger, get => {
      const [cloud, files, metrics] = [get(CloudProvider), get(LiveViewDebugLogFiles), get(LiveViewMetrics)]
      return new LiveViewLogger(camera.id, cloud, files, metrics, uploadsFor(get))
    })
    .bind(LiveVideoStreamStore, () => new LiveVideoStreamStore())
    .bind(LiveViewStatePoller, get => new LiveViewStatePoller(get(CloudProvider), camera.id))
    .bind(
      LiveViewStatisticsBloc,
      get => new LiveViewStatisticsBloc(get(LiveViewMetrics), get(LiveViewStatePoller), get(LiveVideoStreamStore)),
    )
    .bind(LiveViewRtcConnection, get => {
      const [logger, metrics, statistics] = [get(LiveViewLogger), get(LiveViewMetrics), get(LiveViewStatisticsBloc)]
      return new LiveViewRtcConnection(createSignalingChannelFinder(get(CloudProvider)), logger, metrics, statistics)
    })
    .bind(
      LiveViewRecordingController,
      get => new LiveViewRecordingController(get(LiveVideoStreamStore), get(LiveViewLogger), get(FileSaver)),
    )
    .bind(LiveViewZoneBloc, get => {
      const zoneCount = is360Camera(camera.model) ? zoneNumbers.length : 0
      const [cloud, poller] = [get(CloudProvider), get(LiveViewStatePoller)]
      return new LiveViewZoneBloc(camera, zoneCount, cloud, poller, get(LiveViewAnalyticsUseCase))
    })
    .bind(LiveViewBloc, get => {
      const parts = {
        cloud: get(CloudProvider),
        liveViews: get(LiveViewUseCase),
        statuses: get(DeviceStatusesUseCase),
        minutes: get(LiveViewLowMinutesUseCase),
        connection: get(LiveViewRtcConnection),
        poller: get(LiveViewStatePoller),
        picture: get(LiveVideoStreamStore),
        logger: get(LiveViewLogger),
        metrics: get(LiveViewMetrics),
        statistics: get(LiveViewStatisticsBloc),
        analytics: get(LiveViewAnalyticsUseCase),
        obstacle,
      }
      return new LiveViewBloc(camera, remainingSeconds, parts, get(Gatekeeper).isOn('liveviewReconnectStability'))
    })
}
