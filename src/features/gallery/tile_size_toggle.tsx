import { Grid3x3, LayoutGrid, RectangleHorizontal } from 'lucide-react'
import { getTestIdAttributes } from '../../kernel/test_attributes'
import { Icon, type IconComponent } from '../../widgets/icons/icon'
import { galleryTexts } from './gallery_texts'
import styles from './tile_size_toggle.module.css'
import { type GalleryViewMode, galleryTileSizes } from './tile_sizes'

const buttons: Readonly<Record<GalleryViewMode, { readonly icon: IconComponent; readonly label: string }>> = {
  small: { icon: Grid3x3, label: 'gallery_page_grid' },
  medium: { icon: LayoutGrid, label: 'gallery_page_grid_big' },
  large: { icon: RectangleHorizontal, label: 'gallery_page_tiles' },
}

interface TileSizeToggleProps {
  readonly chosen: GalleryViewMode
  readonly onChoose: (mode: GalleryViewMode) => void
  readonly offered?: readonly GalleryViewMode[]
}

/** Buttons for the size of the tiles. */
export function TileSizeToggle({ chosen, onChoose, offered = galleryTileSizes }: TileSizeToggleProps) {
  const choose = (wanted: GalleryViewMode, button: HTMLElement) => {
    // If space is tight, only the button of the current size is visible. A tap selects the next size then.
    const isOnlyVisibleButton = wanted === chosen && button.closest('[data-tight]') !== null
    const next = offered[(offered.indexOf(wanted) + 1) % offered.length]
    onChoose((isOnlyVisibleButton && next) || wanted)
  }
  return (
    <fieldset className={styles.sizes} aria-label={galleryTexts.sizeChoice}>
      {offered.map(mode => (
        <button
          key={mode}
          type="button"
          className={styles.size}
          aria-pressed={mode === chosen}
          {...getTestIdAttributes(buttons[mode].label, { label: galleryTexts.sizes[mode] })}
          onClick={({ currentTarget }) => choose(mode, currentTarget)}
        >
          <Icon of={buttons[mode].icon} size={20} />
        </button>
      ))}
    </fieldset>
  )
}
