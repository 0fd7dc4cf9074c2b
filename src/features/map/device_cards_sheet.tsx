/*
 * Shows a bottom sheet with one swipeable page per device while the selected id belongs to a
 * device in the bloc's list. The bloc owns the selection. The component itself only remembers
 * which id the sheet shows and how often the selection has changed from outside, which tells a tap
 * on the map from a swipe. That count drives three things: when the sheet is rebuilt, when the
 * keyboard focus moves and when an opening is tracked. The cards change nothing themselves: their
 * buttons open other pages through the router.
 */
import { CalendarClock, ChartLine, Images, MapPin, Settings2 } from 'lucide-react'
import { type RefObject, useCallback, useEffect, useRef, useState } from 'react'
import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { useBackHandler, useDependency, useRouter } from '../../kernel/page_context'
import { useObservableValue } from '../../kernel/state'
import { getTestIdAttributes } from '../../kernel/test_attributes'
import { MockableImageWidget } from '../../media/mockable_image_widget'
import type { RequestPriority } from '../../media/request_priority'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import { deviceTypeOf } from '../../models/camera/device_kind'
import { hasFeedingPlanner } from '../../models/camera/feeder_request_rules'
import { windDirectionFromDegrees } from '../../models/gallery/wind_direction'
import { compassDirectionTexts } from '../../models/gallery/wind_direction_texts'
import text from '../../theme/text.module.css'
import { FeederWeekCalendarWidget } from '../../widgets/feeders/feeder_week_calendar_widget'
import { DraggableSheetHeader } from '../../widgets/frames/draggable_sheet_header'
import { FlexibleBottomSheet } from '../../widgets/frames/flexible_bottom_sheet'
import { Icon } from '../../widgets/icons/icon'
import { weatherStationReadingTexts } from '../../widgets/remote_weather_station/weather_station_reading_texts'
import { Button } from '../../widgets/touch/button'
import { feedingPlannerRoute } from '../feeders/feeders_routes'
import { cameraGalleryRoute } from '../gallery/gallery_routes'
import { weatherStationDetailsRoute } from '../remote_weather_station/remote_weather_station_routes'
import { deviceSettingsRoute } from '../settings/settings_routes'
import { CameraMapBloc, getDeviceLocationOrDefault, isDeviceLocationSet } from './camera_map_bloc'
import { unscaledMapDeviceCardHeightPx } from './card_height'
import { getMapDeviceAnalyticsProperties } from './device_analytics'
import styles from './device_cards_sheet.module.css'
import { deviceIcons } from './device_icons'
import { FeederStatusIcons } from './feeder_status_icons'
import { deviceLocationEditorRoute } from './map_routes'
import { mapTexts as texts } from './map_texts'
import { DeviceWeatherButton } from './weather/device_weather_button'
import { mapWeatherTexts as weatherTexts } from './weather/map_weather_texts'

/** Shows the card of the selected device at the bottom of the map. Swiping selects the next device. */
export function DeviceCardsSheet() {
  const bloc = useDependency(CameraMapBloc)
  const analytics = useDependency(AnalyticsUseCase)
  const { cameras, selectedId } = useObservableValue(bloc.state)
  // If the user taps another device on the map, a new sheet opens. If the user swipes to another device, the current
  // sheet stays open.
  const [sheet, setSheet] = useState({ at: selectedId, opened: 0 })
  // Setting state while rendering makes React render again at once, and the condition is then
  // false, so this can't loop. The count also rises on closing: selecting A gives 1, closing gives
  // 2 and selecting A again gives 3, so reopening the same device counts as a new opening.
  if (sheet.at !== selectedId) setSheet({ at: selectedId, opened: sheet.opened + 1 })
  // Keeps the same function between renders. It is a dependency of the effect in `useCardFocus`,
  // so a new function each time would move the focus back and forth on every render.
  const close = useCallback(() => bloc.select(undefined), [bloc])
  useBackHandler(selectedId !== undefined, close)
  const container = useRef<HTMLDivElement>(null)
  // Passes the count instead of the device's id, so that a swipe doesn't move the focus. Undefined
  // means closed and lets the effect's cleanup return the focus.
  useCardFocus(container, selectedId === undefined ? undefined : sheet.opened, close)

  // Number of the last opening that was tracked. A device that is already selected at the first
  // render has the number 0 and so isn't tracked.
  const reportedOpening = useRef(0)
  const opened = cameras.find(({ id }) => id === selectedId)
  useEffect(() => {
    // The effect also runs after a swipe or when the list delivers a new object for the device,
    // but the number is then unchanged. If the selected device isn't in the list yet, nothing is
    // stored, and the event follows once it appears.
    if (!opened || reportedOpening.current === sheet.opened) return
    reportedOpening.current = sheet.opened
    analytics.track('Map_Camera', getMapDeviceAnalyticsProperties(opened))
  }, [opened, sheet.opened, analytics])

  const selectedIndex = cameras.findIndex(({ id }) => id === selectedId)
  // An id without a device in the list shows no sheet. This return has to stay below the hooks,
  // because React needs the same hooks in each render.
  if (selectedIndex < 0) return null
  const showCard = (index: number) => {
    const camera = cameras[index]
    if (!camera) return
    // Stores the new id with an unchanged count before the bloc selects it. Otherwise the check
    // during rendering would take the swipe for a tap and replace the sheet.
    setSheet({ ...sheet, at: camera.id })
    bloc.select(camera.id)
    analytics.track('Map_Camera_Swipe', getMapDeviceAnalyticsProperties(camera))
  }
  // With the count as its key, React builds a new sheet for each opening, so `initialPageIndex`
  // applies again. A swipe keeps the key and therefore the sheet.
  return (
    <div ref={container} className={styles.place}>
      <FlexibleBottomSheet
        key={sheet.opened}
        label={texts.selected}
        initialPageIndex={selectedIndex}
        header={isFullScreen => <DraggableSheetHeader isFullScreen={isFullScreen} />}
        pages={cameras.map((camera, index) => ({
          height: unscaledMapDeviceCardHeightPx,
          isFixed: true,
          hasPageIndicator: true,
          // Renders only the selected card and its direct neighbors: with index 3 selected, these
          // are 2, 3 and 4. The other pages stay in the list without content, so a page's index is
          // still the camera's index.
          content: () =>
            Math.abs(index - selectedIndex) <= 1 ? (
              <DeviceCard camera={camera} isOpen={index === selectedIndex} />
            ) : null,
        }))}
        onPageChanged={showCard}
        onClosed={close}
      />
    </div>
  )
}

/**
 * If the card was opened with a button, moves the keyboard focus from the button into the card. When the card closes,
 * the focus returns to the button.
 */
function useCardFocus(container: RefObject<HTMLElement | null>, opened: number | undefined, close: () => void): void {
  useEffect(() => {
    // Has to be read before the card takes the focus, because the cleanup returns the focus to
    // this element.
    const { activeElement } = document
    const sheet = container.current
    // Prefers the page that is marked as current and otherwise takes the first section.
    const card = sheet?.querySelector<HTMLElement>('[data-current="true"]') ?? sheet?.querySelector('section')
    // If the focus wasn't on a button, for example after a tap on the map itself, it stays where
    // it is and Escape isn't handled here.
    if (opened === undefined || !card || !(activeElement instanceof HTMLButtonElement)) return
    // Lets the script focus the card without adding it to the Tab order.
    card.tabIndex = -1
    card.focus({ preventScroll: true })
    const onKeyDown = ({ key }: KeyboardEvent) => key === 'Escape' && close()
    sheet?.addEventListener('keydown', onKeyDown)
    return () => {
      sheet?.removeEventListener('keydown', onKeyDown)
      activeElement.focus({ preventScroll: true })
    }
  }, [container, opened, close])
}

const priority: RequestPriority = { group: 'home', order: 0 }

interface DeviceCardProps {
  readonly camera: AppCameraModel
  /** Whether this is the card of the selected device, not one of its neighbors, which appear when the user swipes. */
  readonly isOpen: boolean
}

function DeviceCard({ camera, isOpen }: DeviceCardProps) {
  // Without thumbnails, the full images are used. The default only replaces undefined: an empty
  // thumbnail list stays empty, and the card shows the device's icon.
  const { id, name, isForeign, imagePaths = [], thumbnailPaths = imagePaths } = camera
  const router = useRouter()
  const analytics = useDependency(AnalyticsUseCase)
  const type = deviceTypeOf(camera.model)
  const [photo] = thumbnailPaths
  const hasPlanner = hasFeedingPlanner(camera)
  // Decides between two layouts. If all three conditions hold, the week calendar and status icons
  // replace the photo, the status text and the feeding button. Otherwise a feeder with a planner
  // keeps the button.
  const isFeederAtWork =
    hasPlanner && isDeviceLocationSet(getDeviceLocationOrDefault(camera)) && camera.statusIs === 'known'
  // Neighboring cards don't mount the weather button, only the open one does. The element is
  // placed beside or below the words, depending on the layout.
  const weather = isOpen && isDeviceLocationSet(getDeviceLocationOrDefault(camera)) && (
    <DeviceWeatherButton camera={camera} />
  )
  const openFeeding = () => void router.push(feedingPlannerRoute, { camera })
  const openPhotos = () => {
    analytics.track('Map_Camera_Gallery', getMapDeviceAnalyticsProperties(camera))
    void router.push(cameraGalleryRoute, { camera: { id, name, isForeign } })
  }
  // The editor gets a position even if the device has none of its own, and checks itself whether
  // that position is valid. In this mode, a direction step follows only for cameras.
  const openEditor = () => {
    analytics.track('Map_Camera_Edit Location', getMapDeviceAnalyticsProperties(camera))
    void router.push(deviceLocationEditorRoute, {
      cameraId: id,
      deviceModel: camera.model,
      mode: 'editLocationAndDirection',
      currentPosition: getDeviceLocationOrDefault(camera),
      rotateAngle: camera.rotateAngle,
      imei: camera.imei,
    })
  }
  // For `data-week`, undefined leaves the attribute out. React would write false as the text
  // "false", and the attribute would still be present for a style selector.
  return (
    <article
      className={styles.card}
      data-week={isFeederAtWork || undefined}
      {...getTestIdAttributes('cameraMap_card', { value: name })}
    >
      <div className={styles.about}>
        {!isFeederAtWork && (
          <div className={styles.photo}>
            {photo ? (
              <MockableImageWidget
                source={photo}
                sourceIfMissing={imagePaths[0]}
                alt=""
                fit="small"
                priority={priority}
              />
            ) : (
              <Icon of={deviceIcons[type]} size={32} />
            )}
          </div>
        )}
        <div className={styles.words}>
          <h2 className={text.titleMedium}>{name}</h2>
          {isFeederAtWork ? (
            <FeederStatusIcons feeder={camera} />
          ) : (
            <p className={text.bodyMedium}>{statusText(camera)}</p>
          )}
          {!isFeederAtWork && weather}
        </div>
        {isFeederAtWork && weather}
      </div>
      {isFeederAtWork && (
        <div className={styles.week}>
          <FeederWeekCalendarWidget camera={camera} onOpen={openFeeding} />
        </div>
      )}
      <div className={styles.actions}>
        {type === 'camera' && (
          <Button look="outlined" icon={Images} aria-label={texts.openPhotos(name)} onClick={openPhotos}>
            {texts.photos}
          </Button>
        )}
        {hasPlanner && !isFeederAtWork && (
          <Button look="outlined" icon={CalendarClock} aria-label={texts.openFeeding(name)} onClick={openFeeding}>
            {texts.feeding}
          </Button>
        )}
        {type === 'weatherStation' && (
          <Button
            look="outlined"
            icon={ChartLine}
            aria-label={weatherStationReadingTexts.openDetails(name)}
            onClick={() => void router.push(weatherStationDetailsRoute, camera)}
          >
            {weatherTexts.readings}
          </Button>
        )}
        <Button look="outlined" icon={MapPin} aria-label={texts.openEditor(name)} onClick={openEditor}>
          {texts.editPlace}
        </Button>
        <Button
          look="outlined"
          icon={Settings2}
          aria-label={texts.openSettings(name)}
          onClick={() => void router.push(deviceSettingsRoute, { camera })}
        >
          {texts.settings}
        </Button>
      </div>
    </article>
  )
}

/** Returns a short text about the device: its direction or kind, or that it has no location yet. */
function statusText(camera: AppCameraModel): string {
  const type = deviceTypeOf(camera.model)
  if (!isDeviceLocationSet(getDeviceLocationOrDefault(camera))) return texts.notPlaced
  // Compares with undefined because 0 is a real direction. A camera with the angle 0 gets a
  // direction text, while one without an angle shows its kind.
  if (type !== 'camera' || camera.rotateAngle === undefined) return texts.kinds[type]
  return texts.faces(compassDirectionTexts[windDirectionFromDegrees(camera.rotateAngle)].long)
}
