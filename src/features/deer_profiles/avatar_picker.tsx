import { Images, Pencil, Trash2 } from 'lucide-react'
import { useEffect, useState } from 'react'
import { type DialogProps, Feedback } from '../../kernel/feedback'
import { useDependency, useRouter } from '../../kernel/page_context'
import { getTestIdAttributes } from '../../kernel/test_attributes'
import { SheetMenu, SheetMenuItem } from '../../widgets/frames/sheet_menu'
import { Icon } from '../../widgets/icons/icon'
import { galleryPickerRoute } from '../gallery/gallery_routes'
import styles from './avatar_picker.module.css'
import { DeerAvatarView } from './deer_avatar_view'
import type { DeerAvatarChange } from './deer_profile_use_case'
import { deerProfileCropRoute } from './deer_profiles_routes'
import { deerProfilesTexts as texts } from './deer_profiles_texts'

interface AvatarPickerProps {
  /** URL of the avatar on the server. */
  readonly stored: string | undefined
  readonly change: DeerAvatarChange
  readonly onChange: (change: DeerAvatarChange) => void
}

/**
 * Shows a deer's avatar and lets the user change it. If there is none, a tap opens the gallery without showing a menu
 * first.
 */
export function AvatarPicker({ stored, change, onChange }: AvatarPickerProps) {
  const feedback = useDependency(Feedback)
  const router = useRouter()
  const picked = useObjectUrl(typeof change === 'object' ? change.picture : undefined)
  const shown = change === 'remove' ? undefined : (picked ?? stored)

  const pick = () =>
    void router.push(galleryPickerRoute, {
      onPick: (item, done) =>
        void router.push(deerProfileCropRoute, {
          item,
          onCropped: picture => {
            onChange({ picture, imageGuid: item.imageGuid, deviceId: item.deviceId })
            done()
          },
        }),
    })
  const open = async () => {
    if (!shown) return pick()
    const choice = await feedback.sheet(PictureSheet, undefined)
    if (choice === 'pick') pick()
    // Removing an unsaved image restores the one on the server.
    if (choice === 'remove') onChange(picked ? 'keep' : 'remove')
  }
  return (
    <button
      type="button"
      className={styles.picker}
      aria-label={shown ? texts.changePicture : texts.addPicture}
      onClick={() => void open()}
      {...getTestIdAttributes('deer_avatar')}
    >
      <DeerAvatarView url={shown} sizePx={128} />
      <span className={styles.badge}>
        <Icon of={Pencil} size={16} />
      </span>
    </button>
  )
}

function PictureSheet({ close }: DialogProps<void, 'pick' | 'remove'>) {
  return (
    <SheetMenu label={texts.pictureTitle}>
      <SheetMenuItem icon={Images} label={texts.fromGallery} onTap={() => close('pick')} />
      <SheetMenuItem icon={Trash2} label={texts.removePicture} tone="danger" onTap={() => close('remove')} />
    </SheetMenu>
  )
}

function useObjectUrl(picture: Blob | undefined): string | undefined {
  const [url, setUrl] = useState<string>()
  useEffect(() => {
    if (!picture) return
    const objectUrl = URL.createObjectURL(picture)
    setUrl(objectUrl)
    return () => {
      setUrl(undefined)
      URL.revokeObjectURL(objectUrl)
    }
  }, [picture])
  return url
}
