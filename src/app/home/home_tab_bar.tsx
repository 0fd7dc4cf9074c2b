import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { GalleryBloc } from '../../domain/gallery/gallery_bloc'
import { galleryRoute } from '../../features/gallery/gallery_routes'
import { marked } from '../../kernel/labels'
import { useInstance, useRouter } from '../../kernel/page_context'
import text from '../../theme/text.module.css'
import { Icon } from '../../widgets/icons/icon'
import styles from './home_page.module.css'
import { type HomeTab, homeTabs } from './home_tabs'

export function HomeTabBar({ path }: { readonly path: string | undefined }) {
  const router = useRouter()
  const analytics = useInstance(AnalyticsUseCase)
  const gallery = useInstance(GalleryBloc)
  const choose = (tab: HomeTab) => {
    if (tab.event) analytics.track(tab.event)
    if (tab.path === path && path === galleryRoute.path) gallery.backToTop()
    else tab.open(router)
  }
  return (
    <nav className={styles.bar}>
      {homeTabs.map(tab => (
        <button
          key={tab.path}
          type="button"
          className={`${styles.choice} ${text.labelSmall}`}
          aria-current={tab.path === path ? 'page' : undefined}
          onClick={() => choose(tab)}
          {...marked(tab.mark)}
        >
          <Icon of={tab.icon} />
          {tab.label}
        </button>
      ))}
    </nav>
  )
}
