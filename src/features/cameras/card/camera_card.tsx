import { ChevronDown, Share2 } from 'lucide-react'
import { memo } from 'react'
import { findReplacementDevice } from '../../../domain/devices/replaced_devices'
import { useActiveStatusEvents } from '../../../domain/devices/status_events/use_active_status_events'
import { LocalCamerasUseCase } from '../../../domain/devices/stored_on_phone/local_cameras_use_case'
import { getMinutesSince1970 } from '../../../kernel/clock'
import { useDependency } from '../../../kernel/page_context'
import { useObservableValue } from '../../../kernel/state'
import { getTestIdAttributes } from '../../../kernel/test_attributes'
import { useTimeDependentValue } from '../../../kernel/use_time_dependent_value'
import { type AppCameraModel, isOverAnHourOld } from '../../../models/camera/app_camera_model'
import { deviceTypeOf } from '../../../models/camera/device_kind'
import type { ChangedEvent } from '../../../models/camera/device_status_changes'
import { hasRunningPlan } from '../../../models/camera/running_plan'
import text from '../../../theme/text.module.css'
import { addThousandsSeparators } from '../../../utils/text'
import { Icon } from '../../../widgets/icons/icon'
import {
  getPhotoOrVideoRequestStatusLabel,
  OnDemandWidget,
} from '../../../widgets/photo_or_video_requests/on_demand_widget'
import { weatherStationReadingTexts } from '../../../widgets/remote_weather_station/weather_station_reading_texts'
import { IconButton } from '../../../widgets/touch/button'
import { deviceCardActionTexts } from '../actions/device_card_action_texts'
import { useLocalPhotoOrVideoRequestState } from '../actions/request_photo_or_video_button'
import { camerasTexts as texts } from '../cameras_texts'
import { CameraActivationWidget } from './camera_activation_widget'
import styles from './camera_card.module.css'
import {
  DeviceCardDetailsSection,
  type DeviceCardLayoutType,
  getExpandedDeviceCardDetails,
  getVisibleDeviceCardDetails,
} from './card_details'
import { DeviceCardButtonsAndNoticesBloc } from './device_card_buttons_and_notices_bloc'
import { DeviceCardButtonWidget, DeviceCardSectionWidget } from './device_card_buttons_and_notices_widget'
import { getDeviceActivationNotice, getDeviceStatusNotice, getLastSyncText } from './device_status_notices'
import { FeederStatusLine } from './feeder_status_line'
import { LatestImageWidget } from './latest_image_widget'
import { StatusWidget } from './status_widget'

interface CameraCardProps {
  readonly camera: AppCameraModel
  readonly layout: DeviceCardLayoutType
  /** The view that the user has chosen for all devices. */
  readonly view: 'list' | 'item'
  /** Whether the card shows the device's actions. */
  readonly isExpanded: boolean
  /** Called when the user taps the card, before the device's page opens. */
  readonly onOpen: (camera: AppCameraModel) => void
  /** Called when the user expands or collapses the card. */
  readonly onExpand: (camera: AppCameraModel, wasExpanded: boolean) => void
  readonly onImageExpired: () => void
}

/** A device in the list: a compact row, or a large photo with the status below. */
export const CameraCard = memo(function CameraCard(props: CameraCardProps) {
  const { camera, layout, view, isExpanded, onOpen, onExpand, onImageExpired } = props
  const { id, name, newPhotoCounter = 0 } = camera
  const events = useActiveStatusEvents(id)
  const additions = useDependency(DeviceCardButtonsAndNoticesBloc)
  useObservableValue(additions.version)
  const { above, below, button, tap, actions } = additions.of(camera, { events, view, isOpen: isExpanded })
  const details = getExpandedDeviceCardDetails(camera, actions)
  const isExpandable = details !== undefined && (layout !== 'readings' || details.actions.length > 0)
  const activation = getDeviceActivationNotice(camera)
  return (
    <article className={styles.card} {...getTestIdAttributes('deviceList_device_card', { value: name })}>
      {above.map(addition => (
        <DeviceCardSectionWidget key={addition.key} addition={addition} camera={camera} />
      ))}
      <div className={styles.body} data-layout={layout === 'item' ? 'item' : 'list'} data-expandable={isExpandable}>
        <div className={styles.picture}>
          <LatestImageWidget
            camera={camera}
            size={layout === 'item' ? 'large' : 'small'}
            isOpen={isExpanded && layout === 'item'}
            onImageExpired={onImageExpired}
          />
        </div>
        <div className={styles.name}>
          <h2 className={text.titleMedium} {...getTestIdAttributes('deviceList_device_name', { value: name })}>
            {name}
          </h2>
          {camera.isForeign && (
            <span role="img" aria-label={texts.sharedWithYou}>
              <Icon of={Share2} size={16} />
            </span>
          )}
          {newPhotoCounter > 0 && (
            <span className={styles.counter} role="img" aria-label={texts.newPhotos(newPhotoCounter)}>
              {addThousandsSeparators(newPhotoCounter)}
            </span>
          )}
        </div>
        {activation ? (
          <CameraActivationWidget camera={camera} notice={activation} />
        ) : (
          <>
            <StatusWidget camera={camera} events={events} />
            <StatusLine camera={camera} events={events} />
          </>
        )}
        {tap && (
          <button
            type="button"
            className={styles.open}
            aria-label={tap.label(name)}
            onPointerDown={() => void tap.load?.().catch(() => {})}
            onClick={() => {
              onOpen(camera)
              additions.open(camera, tap)
            }}
          />
        )}
        {isExpandable && (
          <IconButton
            icon={ChevronDown}
            className={styles.expand}
            aria-expanded={isExpanded}
            onClick={() => onExpand(camera, isExpanded)}
            {...getTestIdAttributes(isExpanded ? 'deviceList_collapse' : 'deviceList_expand', { value: name })}
            aria-label={(details.weather && layout === 'list'
              ? weatherStationReadingTexts
              : deviceCardActionTexts
            ).expand(name)}
          />
        )}
      </div>
      {below.map(addition => (
        <DeviceCardSectionWidget key={addition.key} addition={addition} camera={camera} />
      ))}
      {details && (isExpanded || layout === 'readings') && (
        <DeviceCardDetailsSection camera={camera} details={getVisibleDeviceCardDetails(details, isExpanded, layout)} />
      )}
      {button && <DeviceCardButtonWidget addition={button} camera={camera} />}
    </article>
  )
})

/**
 * The device's most important information: a request in progress, else a problem, else the last sync. This is a
 * separate component, so that the rest of the card doesn't render again when the text changes with time.
 */
function StatusLine({ camera, events }: { camera: AppCameraModel; events: readonly ChangedEvent[] }) {
  useTimeDependentValue(getMinutesSince1970)
  const requestStatus = getPhotoOrVideoRequestStatusLabel(camera, useLocalPhotoOrVideoRequestState(camera.id))
  const { records } = useDependency(LocalCamerasUseCase).cameras
  const successor = useObservableValue(records, all => findReplacementDevice(all, camera)?.name)
  const notice = getDeviceStatusNotice(camera, { events, successor })
  const type = deviceTypeOf(camera.model)
  // A weather station's card shows its latest readings. Say how old they are if the plan may have stopped the station, or
  // if the phone had no connection.
  const mayBeOld = !hasRunningPlan(camera) || notice?.text === texts.notPaid || isOverAnHourOld(camera.statusToldAt)
  const hasLastSync = !notice || (type === 'weatherStation' && mayBeOld)
  const noticeAndSync = (
    <>
      {notice?.text}
      {notice && hasLastSync && ' · '}
      {hasLastSync && <LastSync camera={camera} />}
    </>
  )
  return (
    <span className={`${styles.notice} ${text.bodySmall}`} data-tone={requestStatus ? undefined : notice?.tone}>
      {type === 'feeder' ? (
        <FeederStatusLine feeder={camera}>{noticeAndSync}</FeederStatusLine>
      ) : requestStatus ? (
        <OnDemandWidget step={requestStatus} />
      ) : (
        noticeAndSync
      )}
    </span>
  )
}

function LastSync({ camera }: { camera: AppCameraModel }) {
  if (camera.statusIs === 'awaited') return <span className={styles.awaited} />
  return camera.statusIs === 'missing' ? texts.statusMissing : getLastSyncText(camera)
}
