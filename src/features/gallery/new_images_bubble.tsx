import { RotateCw } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { useFlag } from '../../diagnostics/use_flag'
import type { GalleryBloc } from '../../domain/gallery/gallery_bloc'
import { useValue } from '../../kernel/state'
import text from '../../theme/text.module.css'
import { Icon } from '../../widgets/icons/icon'
import { galleryTexts as texts } from './gallery_texts'
import styles from './new_images_bubble.module.css'
import type { GalleryViewMode } from './tile_sizes'

const askEveryMs = 20_000
/** One or two aren't worth the way back up. */
const fewest = 3
const firstPage = 50
/** Who scrolls down has to be this much further, so that the bubble doesn't come and go at the border. */
const further: Readonly<Record<GalleryViewMode, number>> = { small: 40, medium: 15, large: 5 }

function isFarDown(index: number, former: number, mode: GalleryViewMode): boolean {
  return index > firstPage + (index < former ? 0 : further[mode])
}

/** Tells who is far down in the gallery that new photos have come at its top, and leads there. */
export function NewImagesBubble({ gallery, mode }: { readonly gallery: GalleryBloc; readonly mode: GalleryViewMode }) {
  const isOn = useFlag('galleryCacheWithNewMediaBubble')
  const loadedUntil = useValue(gallery.imageLists).data?.loadedUntil
  /** The list that the news are about. */
  const [outdated, setOutdated] = useState<string>()
  const last = useRef({ index: 0, isFarDown: false })
  const hasNews = outdated !== undefined && outdated === loadedUntil
  useEffect(() => {
    if (!isOn || hasNews || !loadedUntil) return
    let isAsking = false
    const timer = setInterval(async () => {
      const index = gallery.place ? gallery.indexOf(gallery.place.guid) : 0
      // Who stands still is as far down as before, whichever way they came.
      if (index !== last.current.index) last.current = { index, isFarDown: isFarDown(index, last.current.index, mode) }
      if (!last.current.isFarDown || isAsking || document.hidden) return
      isAsking = true
      if ((await gallery.countNewer()) >= fewest) setOutdated(loadedUntil)
      isAsking = false
    }, askEveryMs)
    return () => clearInterval(timer)
  }, [gallery, mode, isOn, hasNews, loadedUntil])
  if (!hasNews) return null
  const show = () => {
    setOutdated(undefined)
    gallery.backToTop()
  }
  return (
    <button type="button" className={`${styles.bubble} ${text.labelLarge}`} onClick={show}>
      <Icon of={RotateCw} size={18} />
      {texts.galleryNewImageBubble}
    </button>
  )
}
