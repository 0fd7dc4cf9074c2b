import { useMemo } from 'react'
import { CloudProvider } from '../../cloud/cloud_provider'
import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { LocalCamerasUseCase } from '../../domain/devices/local_cameras_use_case'
import { Feedback } from '../../kernel/feedback'
import { marked } from '../../kernel/labels'
import { useInstance } from '../../kernel/page_context'
import { useValue } from '../../kernel/state'
import { hasPermission } from '../../models/camera/access_rights'
import { modelFromCode } from '../../models/camera/camera_type'
import { is360Camera, supportsOnDemand } from '../../models/camera/device_kind'
import type { OnDemandType } from '../../models/camera/on_demand'
import type { GalleryItemModel } from '../../models/gallery/gallery_item_model'
import { isPanoramic } from '../../models/gallery/panorama'
import { Menu, MenuItem } from '../../widgets/frames/menu'
import { OndemandPhoto } from '../../widgets/icons/assets/common'
import { Button } from '../../widgets/touch/button'
import { askCamera, takesRequests } from './ask_camera'
import styles from './hq_status.module.css'
import { ZoneInView } from './zone_in_view'
import { zoneMenuTexts as texts } from './zone_menu_texts'

const zoneTypes = [
  ['photoZone1', 'videoZone1'],
  ['photoZone2', 'videoZone2'],
  ['photoZone3', 'videoZone3'],
  ['photoZone4', 'videoZone4'],
  ['photoZone5', 'videoZone5'],
  ['photoZone6', 'videoZone6'],
] as const satisfies readonly (readonly OnDemandType[])[]

/** What the camera of a panorama sees now: all around, or where the user is just looking. */
export function ZoneMenu({ item }: { readonly item: GalleryItemModel }) {
  const analytics = useInstance(AnalyticsUseCase)
  const view = useInstance(ZoneInView)
  useValue(view.zone)
  const local = useInstance(LocalCamerasUseCase)
  const { device } = item
  const id = device?.physicalDeviceIdentifier ?? ''
  const camera = useValue(
    local.cameras.records,
    useMemo(() => records => records?.find(record => record.id === id), [id]),
  )
  const ask = useAsk(id, device?.name ?? '')
  const model = modelFromCode(device?.deviceType?.model)
  const isOffered =
    device && item.imageSource === 'device' && isPanoramic(item) && supportsOnDemand(model) && !isForbidden(device)
  if (!isOffered) return null

  const zone = view.zoneOf(item)
  const [photo, video] = zoneTypes[zone - 1] ?? zoneTypes[0]
  return (
    <Menu
      onOpen={() => analytics.track('Gallery Media Detail_On Demand')}
      button={
        <Button
          look="outlined"
          className={styles.action}
          icon={OndemandPhoto}
          disabled={!takesRequests(camera?.onDemandState)}
          {...marked('mediaDetails_on_demand')}
        >
          {texts.onDemand}
        </Button>
      }
    >
      {is360Camera(model) && <MenuItem label={texts.photo360} onChoose={() => ask('photo360')} />}
      <MenuItem label={texts.photoOfZone(zone)} onChoose={() => ask(photo)} />
      <MenuItem label={texts.videoOfZone(zone)} onChoose={() => ask(video)} />
    </Menu>
  )
}

const isForbidden = (device: NonNullable<GalleryItemModel['device']>) => !hasPermission(device, 'requestOnDemand')

function useAsk(id: string, name: string): (type: OnDemandType) => void {
  const cloud = useInstance(CloudProvider)
  const local = useInstance(LocalCamerasUseCase)
  const feedback = useInstance(Feedback)
  const analytics = useInstance(AnalyticsUseCase)
  const run = async (type: OnDemandType) => {
    analytics.track('Gallery Media Detail_On Demand_Type', { 'On Demand Option Selected': type })
    const outcome = await feedback.whileLoading(askCamera(cloud, local, id, type)).catch(() => undefined)
    if (outcome) feedback.showMessage(texts[outcome](name), { type: outcome === 'taken' ? 'successful' : 'error' })
  }
  return type => void feedback.runIfConnected(() => run(type))
}
