import { ChevronDown, Share2 } from 'lucide-react'
import { memo } from 'react'
import { LocalCamerasUseCase } from '../../../domain/devices/local_cameras_use_case'
import { findReplacementOf } from '../../../domain/devices/replaced_devices'
import { useChangedEvents } from '../../../domain/devices/use_changed_events'
import { currentMinute } from '../../../kernel/clock'
import { useInstance } from '../../../kernel/page_context'
import { useValue } from '../../../kernel/state'
import { testAttributes } from '../../../kernel/test_attributes'
import { useClock } from '../../../kernel/use_clock'
import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import type { ChangedEvent } from '../../../models/camera/changed_event'
import { deviceTypeOf } from '../../../models/camera/device_kind'
import text from '../../../theme/text.module.css'
import { groupThousands } from '../../../utils/text'
import { Icon } from '../../../widgets/icons/icon'
import { OnDemandWidget, onDemandStep } from '../../../widgets/states/on_demand_widget'
import { IconButton } from '../../../widgets/touch/button'
import { stationTexts } from '../../../widgets/weather/station_texts'
import { cardActionsTexts } from '../actions/card_actions_texts'
import { useOnDemandRequestState } from '../actions/on_demand_button'
import { camerasTexts as texts } from '../cameras_texts'
import { CameraActivationWidget } from './camera_activation_widget'
import styles from './camera_card.module.css'
import { CardDetailsWidget, type CardLayout, cardDetailsOf, visibleCardDetails } from './card_details'
import { DeviceCardPartsBloc } from './device_card_parts_bloc'
import { CardButton, CardStrip } from './device_card_parts_widget'
import { activationNotice, deviceNotice, lastSyncText } from './device_status_texts'
import { FeederStatusLine } from './feeder_status_line'
import { LatestImageWidget } from './latest_image_widget'
import { StatusWidget } from './status_widget'

interface CameraCardProps {
  readonly camera: AppCameraModel
  readonly layout: CardLayout
  /** The view that the user has chosen for all devices. */
  readonly view: 'list' | 'item'
  readonly widthPx: number
  readonly textScale: number
  /** Whether the card shows the device's actions. */
  readonly isExpanded: boolean
  /** Called when the user taps the card, before the device's page opens. */
  readonly onOpen: (camera: AppCameraModel) => void
  readonly onExpand: (camera: AppCameraModel) => void
  readonly onImageExpired: () => void
}

/** A device in the list: a compact row, or a large photo with the status below. */
export const CameraCard = memo(function CameraCard(props: CameraCardProps) {
  const { camera, layout, view, widthPx, textScale, isExpanded, onOpen, onExpand, onImageExpired } = props
  const { id, name, newPhotoCounter = 0 } = camera
  const events = useChangedEvents(id)
  const parts = useInstance(DeviceCardPartsBloc)
  useValue(parts.version)
  const { above, below, button, tap, actions } = parts.of(camera, { events, view, isOpen: isExpanded })
  const details = cardDetailsOf(camera, actions)
  const isExpandable = details !== undefined && (layout !== 'readings' || details.actions.length > 0)
  const activation = activationNotice(camera)
  return (
    <article className={styles.card} {...testAttributes('deviceList_device_card', { value: name })}>
      {above.map(part => (
        <CardStrip key={part.key} part={part} camera={camera} textScale={textScale} widthPx={widthPx} />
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
          <h2 className={text.titleMedium} {...testAttributes('deviceList_device_name', { value: name })}>
            {name}
          </h2>
          {camera.isForeign && (
            <span role="img" aria-label={texts.sharedWithYou}>
              <Icon of={Share2} size={16} />
            </span>
          )}
          {newPhotoCounter > 0 && (
            <span className={styles.counter} role="img" aria-label={texts.newPhotos(newPhotoCounter)}>
              {groupThousands(newPhotoCounter)}
            </span>
          )}
        </div>
        {activation ? (
          <CameraActivationWidget camera={camera} notice={activation} />
        ) : (
          <>
            <StatusWidget camera={camera} events={events} />
            <Line camera={camera} events={events} />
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
              parts.open(camera, tap)
            }}
          />
        )}
        {isExpandable && (
          <IconButton
            icon={ChevronDown}
            className={styles.expand}
            aria-expanded={isExpanded}
            onClick={() => onExpand(camera)}
            {...testAttributes(isExpanded ? 'deviceList_collapse' : 'deviceList_expand', { value: name })}
            aria-label={(details.weather && layout === 'list' ? stationTexts : cardActionsTexts).expand(name)}
          />
        )}
      </div>
      {below.map(part => (
        <CardStrip key={part.key} part={part} camera={camera} textScale={textScale} widthPx={widthPx} />
      ))}
      {details && (isExpanded || layout === 'readings') && (
        <CardDetailsWidget camera={camera} details={visibleCardDetails(details, isExpanded, layout)} />
      )}
      {button && <CardButton part={button} camera={camera} />}
    </article>
  )
})

/**
 * The most important information at the moment: a request in progress, else a problem, else the last sync. This is a
 * separate component because its text changes with time. The card itself only renders again if its device changes.
 */
function Line({ camera, events }: { camera: AppCameraModel; events: readonly ChangedEvent[] }) {
  useClock(currentMinute)
  const step = onDemandStep(camera.onDemandState, useOnDemandRequestState(camera.id))
  const { records } = useInstance(LocalCamerasUseCase).cameras
  const successor = useValue(records, all => findReplacementOf(all, camera)?.name)
  const notice = deviceNotice(camera, { events, successor })
  const noticeOrSync = notice?.text ?? <LastSync camera={camera} />
  const isFeeder = deviceTypeOf(camera.model) === 'feeder'
  return (
    <span className={`${styles.notice} ${text.bodySmall}`} data-tone={step ? undefined : notice?.tone}>
      {isFeeder ? (
        <FeederStatusLine feeder={camera}>{noticeOrSync}</FeederStatusLine>
      ) : step ? (
        <OnDemandWidget step={step} />
      ) : (
        noticeOrSync
      )}
    </span>
  )
}

function LastSync({ camera }: { camera: AppCameraModel }) {
  if (camera.statusIs === 'awaited') return <span className={styles.awaited} />
  return camera.statusIs === 'missing' ? texts.statusMissing : lastSyncText(camera)
}
