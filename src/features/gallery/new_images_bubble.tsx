import { RotateCw } from 'lucide-react'
import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { useFeatureFlag } from '../../diagnostics/feature_flags/use_feature_flag'
import type { GalleryBloc } from '../../domain/gallery/gallery_bloc'
import { useObservableValue } from '../../kernel/state'
import text from '../../theme/text.module.css'
import { Icon } from '../../widgets/icons/icon'
import { galleryTexts as texts } from './gallery_texts'
import styles from './new_images_bubble.module.css'
import type { GalleryViewMode } from './tile_sizes'

const pollIntervalMs = 20_000
/** The minimum number of new photos to show the bubble for. One or two aren't worth scrolling up for. */
const minNewPhotos = 3
const firstPage = 50
/**
 * When scrolling down, the user has to pass this many additional photos before the bubble appears. Otherwise, the
 * bubble could flicker when the user scrolls back and forth near the limit.
 */
const extraDistance: Readonly<Record<GalleryViewMode, number>> = { small: 40, medium: 15, large: 5 }

function isFarDown(index: number, previousIndex: number, mode: GalleryViewMode): boolean {
  return index > firstPage + (index < previousIndex ? 0 : extraDistance[mode])
}

/** If the user is far down in the gallery and new photos have arrived, shows a button that leads to them. */
export function NewImagesBubble({ gallery, mode }: { readonly gallery: GalleryBloc; readonly mode: GalleryViewMode }) {
  const isOn = useFeatureFlag('galleryCacheWithNewMediaBubble')
  const loadedUntil = useObservableValue(gallery.imageLists).data?.loadedUntil
  const [isShown, setIsShown] = useState(false)
  const last = useRef({ index: 0, isFarDown: false })
  const isCounting = useRef(false)
  const check = useEffectEvent(async () => {
    const index = gallery.scrollPosition ? gallery.indexOf(gallery.scrollPosition.guid) : 0
    // Only calculate `isFarDown` again if the user has scrolled.
    if (index !== last.current.index) last.current = { index, isFarDown: isFarDown(index, last.current.index, mode) }
    if (!last.current.isFarDown) {
      gallery.seenUntil = loadedUntil
      setIsShown(false)
      return
    }
    gallery.seenUntil ??= loadedUntil
    if (isShown || isCounting.current || document.hidden || !gallery.seenUntil) return
    isCounting.current = true
    if ((await gallery.countNewer(gallery.seenUntil)) >= minNewPhotos) setIsShown(true)
    isCounting.current = false
  })
  // biome-ignore lint/correctness/useExhaustiveDependencies: checks again when the list was reloaded
  useEffect(() => {
    if (!isOn) return
    void check()
    const timer = setInterval(() => void check(), pollIntervalMs)
    return () => clearInterval(timer)
  }, [isOn, loadedUntil])
  if (!isShown) return null
  const show = () => {
    gallery.seenUntil = undefined
    setIsShown(false)
    gallery.backToTop()
  }
  return (
    <button type="button" className={`${styles.bubble} ${text.labelLarge}`} onClick={show}>
      <Icon of={RotateCw} size={18} />
      {texts.galleryNewImageBubble}
    </button>
  )
}
