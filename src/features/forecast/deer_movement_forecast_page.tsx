/*
 * Shows the deer forecast for the selected camera, with a menu to switch cameras and a choice
 * between daily and hourly views. The selection lives in `DeerMovementForecastBloc`: the menu
 * changes it there, and the page, the menu and the forecast follow it. Without a selected camera,
 * a placeholder or a skeleton takes the forecast's place. Today and the current hour are read from
 * the selected camera's clock, so that they match the forecast's times, which are in the camera's
 * time zone too.
 */
import { Tabs } from '@base-ui/react/tabs'
import { CalendarHeart, ChevronDown, MapPin } from 'lucide-react'
import { useState } from 'react'
import { useServerData, useServerDataUpdates } from '../../cloud/use_server_data'
import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { CamerasBloc } from '../../domain/devices/cameras_bloc'
import { getCurrentDeviceTime } from '../../domain/devices/device_clock'
import { appBuildTimeSettings } from '../../kernel/build_time_settings'
import { Feedback } from '../../kernel/feedback'
import { useDependency, useRouter } from '../../kernel/page_context'
import { useObservableValue } from '../../kernel/state'
import { getTestIdAttributes } from '../../kernel/test_attributes'
import { useTimeDependentValue } from '../../kernel/use_time_dependent_value'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import { hasValidLocation } from '../../models/location_coordinates'
import text from '../../theme/text.module.css'
import { DeerProfileBanner, useAreDeerProfilesAvailable } from '../../widgets/deer/deer_profile_banner'
import { ModeBanner } from '../../widgets/frames/demo_mode_banner'
import { Menu, MenuItem, MenuTitle } from '../../widgets/frames/menu'
import { PageFrame } from '../../widgets/frames/page_frame'
import { VovaririLogo } from '../../widgets/icons/assets/vovariri'
import { Icon } from '../../widgets/icons/icon'
import { LoadableView } from '../../widgets/states/loadable_view'
import { PlaceholderWidget } from '../../widgets/states/placeholders_and_shimmering_skeletons'
import { RowsSkeleton } from '../../widgets/states/rows_skeleton'
import { Button, IconButton } from '../../widgets/touch/button'
import { openExternalLink } from '../../widgets/touch/open_external_link'
import { deerProfilesRoute } from '../deer_profiles/deer_profiles_routes'
import { cameraLocationSetupTexts } from './camera_location_setup_texts'
import { DailyForecastView } from './daily_forecast_view'
import { currentRating, type ForecastDay, removePastForecastDays } from './deer_activity_forecast_model'
import styles from './deer_movement_forecast_page.module.css'
import { EstrusDateDialog } from './estrus_date_dialog'
import { useForecastAnalyticsTracker } from './forecast_analytics'
import { DeerMovementForecastBloc, getDeerEstrusDate } from './forecast_bloc'
import { forecastTexts as texts } from './forecast_texts'
import { HourlyForecast } from './hourly_forecast'
import { useOpenCameraLocationSetup, usePromptForCameraLocations } from './use_set_camera_location'

/**
 * Passed to `getCurrentDeviceTime` if no camera is selected. Without a time zone, this function returns the time in
 * the phone's time zone.
 */
const phoneTime = { timezone: undefined }

/** The forecast tab: predicts the movement of deer around one of the user's cameras. */
export default function DeerMovementForecastPage() {
  const bloc = useDependency(DeerMovementForecastBloc)
  const devices = useDependency(CamerasBloc)
  const { selected } = useObservableValue(bloc.cameras)
  useServerDataUpdates(devices.request)
  usePromptForCameraLocations()
  // Renders the page again each hour, to update what counts as today and as the next hour.
  useTimeDependentValue(() =>
    getCurrentDeviceTime(selected ?? phoneTime)
      .toString()
      .slice(0, 13),
  )
  // The button for the peak date needs a camera whose date it can read and save, so it appears
  // only once one is selected. The camera menu stays in both cases, because it is also a way to
  // get a camera selected.
  return (
    <PageFrame
      title={texts.title}
      hasBack={false}
      banner={<ModeBanner />}
      actions={selected && <PeakDateButton camera={selected} />}
    >
      <CameraChoice />
      <DeerEntry />
      {selected ? <Forecast camera={selected} /> : <NothingToForecast />}
    </PageFrame>
  )
}

/**
 * Opens the dialog for the rut's peak date and saves the date that the dialog returns.
 */
function PeakDateButton({ camera }: { readonly camera: AppCameraModel }) {
  const bloc = useDependency(DeerMovementForecastBloc)
  const feedback = useDependency(Feedback)
  const track = useForecastAnalyticsTracker()
  // Waits for the dialog before it saves. The dialog's Close button returns no date, so nothing is
  // saved then, even if the user had already turned the picker. The dialog receives the tracker
  // because it reports its own steps, such as editing and saving.
  const change = async () => {
    track('Setting')
    // The dialog starts editing at this day if the camera has no date yet. It is the camera's
    // today, which can differ from the phone's.
    const today = getCurrentDeviceTime(camera).toPlainDate()
    const date = await feedback.dialog(EstrusDateDialog, { date: getDeerEstrusDate(camera), today, track })
    if (date) {
      await feedback.change(bloc.saveEstrusDate(camera, date), { done: texts.dateSaved, failed: texts.dateNotSaved })
    }
  }
  return (
    <IconButton
      icon={CalendarHeart}
      aria-label={texts.peakDate}
      onClick={() => void change()}
      {...getTestIdAttributes('forecast_peak_date')}
    />
  )
}

/**
 * Menu for choosing the camera whose forecast is shown. The menu's button shows the camera's name and the current
 * rating of deer movement near the camera.
 */
function CameraChoice() {
  const bloc = useDependency(DeerMovementForecastBloc)
  const analytics = useDependency(AnalyticsUseCase)
  const track = useForecastAnalyticsTracker()
  const openLocationSetup = useOpenCameraLocationSetup()
  // While the cameras are still unknown, `offered` is undefined and treated as empty here, so the
  // menu is hidden. `NothingToForecast` keeps the two cases apart and shows a skeleton or a
  // message.
  const { offered = [], selected } = useObservableValue(bloc.cameras)
  const { data } = useServerData(selected && bloc.forecasts.of(selected))
  // This return must stay below the hooks, since React needs the same hooks in the same order on
  // each render.
  if (offered.length === 0) return null
  // The rating and its label share this one time, so they can't disagree about the half of the
  // day. At 11:59 both refer to the morning, at 12:00 both to the evening.
  const now = getCurrentDeviceTime(selected ?? phoneTime).toPlainDateTime()
  // Undefined while there is no data, or if the forecast doesn't contain the camera's today. The
  // button then shows only the name.
  const rating = data && currentRating(data, now)
  // Choosing the selected camera again does nothing and isn't tracked. A camera without a valid
  // location can't become the selection here: its location setup opens instead, and the previous
  // camera stays selected. Other cameras are tracked and then selected.
  const choose = (camera: AppCameraModel) => {
    if (camera.id === selected?.id) return
    if (!hasValidLocation(camera)) return void openLocationSetup('reason', camera)
    analytics.track('Vovariri_Device Selection_Change Device', { 'Camera Model': camera.modelName ?? '' })
    bloc.choose(camera)
  }
  return (
    <div className={styles.choice}>
      <Menu
        button={
          <button type="button" className={styles.camera} {...getTestIdAttributes('forecast_camera')}>
            <span className={styles.words}>
              <span className={`${styles.name} ${text.titleMedium}`}>{selected?.name ?? texts.chooseCamera}</span>
              {rating && (
                <span className={`${styles.rating} ${text.bodyMedium}`} data-rating={rating}>
                  {texts.now(texts.ratings[rating], now.hour < 12)}
                </span>
              )}
            </span>
            <Icon of={ChevronDown} />
          </button>
        }
        onOpen={() => track('Device Selection')}
      >
        <MenuTitle label={texts.cameras} />
        {offered.map(camera => (
          <MenuItem
            key={camera.id}
            label={camera.name}
            isChosen={camera.id === selected?.id}
            {...(!hasValidLocation(camera) && { second: texts.notPlaced })}
            onChoose={() => choose(camera)}
          />
        ))}
      </Menu>
    </div>
  )
}

/**
 * Leads to the deer profiles, and takes no space on the page if they aren't available. The router
 * is requested before the early return to keep the order of hooks stable.
 */
function DeerEntry() {
  const router = useRouter()
  if (!useAreDeerProfilesAvailable()) return null
  return (
    <div className={styles.deer}>
      <DeerProfileBanner onOpen={() => void router.push(deerProfilesRoute, 'VovaRiri')} />
    </div>
  )
}

/** Shown instead of the forecast if no camera can have a forecast, or if no camera has a location yet. */
function NothingToForecast() {
  const { offered } = useObservableValue(useDependency(DeerMovementForecastBloc).cameras)
  const openLocationSetup = useOpenCameraLocationSetup()
  const track = useForecastAnalyticsTracker()
  // Undefined means that the cameras aren't known yet, which differs from an empty list. Without
  // this check, a user with cameras could briefly be told that there are none.
  if (!offered) return <RowsSkeleton />
  if (offered.length === 0) {
    return (
      <PlaceholderWidget image={VovaririLogo} title={texts.noCamera} message={texts.noCameraHint} ignoreConnectivity />
    )
  }
  // Reached when cameras are offered but none is selected. No particular camera is meant, so the
  // setup opens with "list" and no camera, unlike in the menu, which passes the camera that was
  // tapped.
  const start = () => {
    track('Get Started_Set Camera Location')
    void openLocationSetup('list')
  }
  return (
    <PlaceholderWidget
      image={MapPin}
      title={cameraLocationSetupTexts.reasonTitle}
      message={cameraLocationSetupTexts.reasonMessage}
      action={{ label: cameraLocationSetupTexts.place, onTap: start }}
      ignoreConnectivity
    />
  )
}

type Span = 'daily' | 'hourly'

/**
 * Loads one camera's forecast and shows it in two tabs. It has no key, so the open tab survives a
 * switch to another camera.
 */
function Forecast({ camera }: { readonly camera: AppCameraModel }) {
  const bloc = useDependency(DeerMovementForecastBloc)
  const request = bloc.forecasts.of(camera)
  // Both tabs read this one result, so switching between them doesn't need another request, and a
  // retry in either tab reloads the forecast for both.
  const forecast = useServerData(request)
  const track = useForecastAnalyticsTracker()
  const feedback = useDependency(Feedback)
  const [shown, setShown] = useState<Span>('daily')
  const today = getCurrentDeviceTime(camera).toPlainDate()
  const choose = (span: Span) => {
    setShown(span)
    track(span === 'daily' ? 'Daily' : 'Hourly')
  }
  // Builds one tab's panel, with the same skeleton, error and retry for both. Past days are
  // removed here, so both views get the same list and normally start today. If the whole forecast
  // is past, its old days are kept, so the first day isn't necessarily today.
  const panel = (span: Span, content: (days: readonly ForecastDay[]) => React.ReactNode) => (
    <Tabs.Panel value={span}>
      <LoadableView
        value={forecast}
        skeleton={<RowsSkeleton />}
        failed={texts.failed}
        onRetry={() => void request.reload()}
      >
        {days => content(removePastForecastDays(today, days))}
      </LoadableView>
    </Tabs.Panel>
  )
  const openProvider = () => {
    track('Powered By Vovariri')
    void openExternalLink(feedback, appBuildTimeSettings.forecastPageUrl)
  }
  // The tabs are controlled by `shown`, so `choose` has to store the new span or the tab wouldn't
  // change. The provider's button is outside the panels and therefore stays visible while the
  // forecast loads or after it fails.
  return (
    <>
      <Tabs.Root value={shown} onValueChange={choose}>
        <Tabs.List className={styles.spans} aria-label={texts.spans}>
          <Tabs.Tab className={`${styles.span} ${text.labelLarge}`} value="daily">
            {texts.daily}
          </Tabs.Tab>
          <Tabs.Tab className={`${styles.span} ${text.labelLarge}`} value="hourly">
            {texts.hourly}
          </Tabs.Tab>
        </Tabs.List>
        {panel('daily', days => (
          <DailyForecastView days={days} camera={camera} />
        ))}
        {panel('hourly', days => (
          // When the day or the camera changes, the new key resets the list, so that it starts at the next hour.
          <HourlyForecast key={`${camera.id} ${days[0]?.date}`} days={days} today={today} />
        ))}
      </Tabs.Root>
      <div className={styles.foot}>
        <Button className={styles.provider} onClick={openProvider}>
          <span>
            {texts.poweredBy}{' '}
            <span className={styles.brand}>
              <b>VOVA</b>RIRI
            </span>
          </span>
        </Button>
      </div>
    </>
  )
}
