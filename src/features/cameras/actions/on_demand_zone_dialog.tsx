import { Camera, Rotate3d, Video } from 'lucide-react'
import { useState } from 'react'
import { commonTexts } from '../../../kernel/common_texts'
import type { DialogProps } from '../../../kernel/feedback'
import type { OnDemandType } from '../../../models/camera/current_camera_activity'
import type { PanoramaCameraPhotoDirections } from '../../../models/camera/photo_and_video_request_rules'
import { ChamomileWidget } from '../../../widgets/camera_zone_picker/chamomile_widget'
import { DialogTextButton, PlainDialog } from '../../../widgets/frames/dialog_frames'
import { Button } from '../../../widgets/touch/button'
import { deviceCardActionTexts as texts } from './device_card_action_texts'
import styles from './on_demand_zone_dialog.module.css'

interface Argument extends PanoramaCameraPhotoDirections {
  readonly rotateAngle: number | undefined
}

/** Asks in which direction a panoramic camera should take a photo or video. */
export default function OnDemandZoneDialog({ argument, close }: DialogProps<Argument, OnDemandType | 'cancel'>) {
  const { zones, panorama, rotateAngle } = argument
  const [selected, setSelected] = useState<number>()
  const isZone = (zone: number | undefined): zone is 1 | 2 | 3 | 4 | 5 | 6 => zone !== undefined && zones.includes(zone)
  const closeWith = (kind: 'photo' | 'video') => isZone(selected) && close(`${kind}Zone${selected}`)
  return (
    <PlainDialog
      title={texts.camerasQuickConnect}
      actions={<DialogTextButton label={commonTexts.actionCancel} onPressed={() => close('cancel')} />}
    >
      {texts.camerasOnDemandZoneTip}
      <div className={styles.sides}>
        <div className={styles.zones}>
          <ChamomileWidget
            labels={zones.map(String)}
            activeIndexes={isZone(selected) ? [zones.indexOf(selected)] : []}
            direction={rotateAngle}
            onZoneSelected={index => setSelected(zones[index])}
          />
        </div>
        <div>
          <div className={styles.kinds}>
            <Button look="outlined" icon={Camera} disabled={!isZone(selected)} onClick={() => closeWith('photo')}>
              {texts.onDemandType.photo}
            </Button>
            <Button look="outlined" icon={Video} disabled={!isZone(selected)} onClick={() => closeWith('video')}>
              {texts.onDemandType.video}
            </Button>
          </div>
          {panorama && (
            <>
              <div className={styles.or}>{texts.onDemandOr}</div>
              <Button className={styles.panorama} look="outlined" icon={Rotate3d} onClick={() => close(panorama)}>
                {panorama === 'photo180' ? texts.onDemandType.photo180 : texts.onDemandType.photo360}
              </Button>
            </>
          )}
        </div>
      </div>
    </PlainDialog>
  )
}
