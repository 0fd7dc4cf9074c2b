import { X } from 'lucide-react'
import { useEffect } from 'react'
import { FilterBloc } from '../../domain/gallery/filter_bloc'
import { useInstance } from '../../kernel/page_context'
import type { PageProps } from '../../kernel/route'
import { useValue } from '../../kernel/state'
import { LaunchScreen } from '../../platform/launch_screen'
import text from '../../theme/text.module.css'
import { Icon } from '../../widgets/icons/icon'
import styles from './gallery_page.module.css'
import type { GalleryArgument } from './gallery_routes'
import { galleryTexts } from './gallery_texts'
import { GalleryView } from './gallery_view'

/** The gallery's tab. Its list outlives it, so that it comes back as it was left. */
export default function GalleryPage({ argument }: PageProps<GalleryArgument | undefined>) {
  const filters = useInstance(FilterBloc)
  const { cameras } = useValue(filters.appliedFilter).filter

  useEffect(() => LaunchScreen.release(), [])

  return (
    <GalleryView title={galleryTexts.gallery} hasBack={false} camera={argument?.camera}>
      {cameras.length > 0 && (
        <div className={styles.chips}>
          {cameras.map(camera => (
            <button
              key={camera.id}
              type="button"
              className={`${styles.chip} ${text.labelLarge}`}
              onClick={() => filters.clearFilters()}
            >
              {camera.name}
              <Icon of={X} size={16} />
            </button>
          ))}
        </div>
      )}
    </GalleryView>
  )
}
