import { Play } from 'lucide-react'
import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import {
  FourKWatermark,
  HqWatermark,
  OndemandWatermark,
  VideoWatermark,
  Watermark180,
  Watermark360,
} from '../../../widgets/icons/assets/images'
import { Icon, type IconComponent } from '../../../widgets/icons/icon'
import { camerasTexts } from '../cameras_texts'
import styles from './photo_badges.module.css'

const texts = camerasTexts.badges

/** Badges at the bottom of a device's latest photo, for example for videos and panoramas. */
export function PhotoBadges({ camera }: { readonly camera: AppCameraModel }) {
  const { isVideoContent, isVideo, isHq, is4K, isOnDemandImage, mediaType } = camera
  const all: readonly (readonly [boolean | undefined, string, IconComponent])[] = [
    [isVideo, texts.video, Play],
    [isVideoContent && !isVideo, texts.video, VideoWatermark],
    [isHq && !is4K, texts.hq, HqWatermark],
    [is4K, texts.fourK, FourKWatermark],
    [isOnDemandImage, texts.onDemand, OndemandWatermark],
    [mediaType === 'panoramic180', texts.panoramic180, Watermark180],
    [mediaType === 'panoramic360', texts.panoramic360, Watermark360],
  ]
  const badges = all.filter(([isShown]) => isShown)
  if (badges.length === 0) return null
  return (
    <span className={styles.badges}>
      {badges.map(([, label, icon]) => (
        <span key={label} role="img" aria-label={label}>
          <Icon of={icon} size={16} isFilled={icon === Play} />
        </span>
      ))}
    </span>
  )
}
