import { Grid3x3, LayoutGrid, RectangleHorizontal } from 'lucide-react'
import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { marked } from '../../kernel/labels'
import { useInstance } from '../../kernel/page_context'
import { useChoice } from '../../storage/choices'
import { Icon, type IconShape } from '../../widgets/icons/icon'
import { galleryTexts } from './gallery_texts'
import styles from './tile_size_toggle.module.css'
import { type GalleryViewMode, galleryViewMode } from './tile_sizes'

const sizes: readonly { mode: GalleryViewMode; icon: IconShape; label: string; event: string }[] = [
  { mode: 'small', icon: Grid3x3, label: 'gallery_page_grid', event: 'Gallery_Small View' },
  { mode: 'medium', icon: LayoutGrid, label: 'gallery_page_grid_big', event: 'Gallery_Medium View' },
  { mode: 'large', icon: RectangleHorizontal, label: 'gallery_page_tiles', event: 'Gallery_Large View' },
]

/** How large the gallery's pictures are. The choice is kept. */
export function TileSizeToggle() {
  const analytics = useInstance(AnalyticsUseCase)
  const [chosen, setChosen] = useChoice(galleryViewMode)
  const choose = (wanted: GalleryViewMode, button: HTMLElement) => {
    // Where the title needs the room, only the present size is in sight: then it leads to the next one.
    const isAlone = wanted === chosen && button.closest('[data-tight]') !== null
    const at = sizes.findIndex(({ mode }) => mode === wanted) + (isAlone ? 1 : 0)
    const size = sizes[at % sizes.length]
    if (!size) return
    setChosen(size.mode)
    analytics.track(size.event)
  }
  return (
    <fieldset className={styles.sizes} aria-label={galleryTexts.sizeChoice}>
      {sizes.map(({ mode, icon, label }) => (
        <button
          key={mode}
          type="button"
          className={styles.size}
          aria-pressed={mode === chosen}
          {...marked(label, { says: galleryTexts.sizes[mode] })}
          onClick={({ currentTarget }) => choose(mode, currentTarget)}
        >
          <Icon of={icon} size={20} />
        </button>
      ))}
    </fieldset>
  )
}
