import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { BreadCrumbProvider, type EventsByDevice } from '../../domain/devices/bread_crumb_provider'
import { GalleryBloc } from '../../domain/gallery/gallery_bloc'
import { galleryRoute } from '../../features/gallery/gallery_routes'
import { marked } from '../../kernel/labels'
import { useInstance, useRouter } from '../../kernel/page_context'
import { useValue } from '../../kernel/state'
import text from '../../theme/text.module.css'
import { Icon } from '../../widgets/icons/icon'
import { DotWidget } from '../../widgets/touch/dot_widget'
import styles from './home_page.module.css'
import { type HomeTab, homeTabs, homeTexts } from './home_tabs'

const hasNew = (events: EventsByDevice) => [...events.values()].some(active => active.includes('newPhotos'))

export function HomeTabBar({ path }: { readonly path: string | undefined }) {
  const router = useRouter()
  const analytics = useInstance(AnalyticsUseCase)
  const gallery = useInstance(GalleryBloc)
  const hasNewPhotos = useValue(useInstance(BreadCrumbProvider).eventsByDevice, hasNew)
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
          <DotWidget isShown={tab.path === galleryRoute.path && hasNewPhotos} label={homeTexts.newPhotos}>
            <Icon of={tab.icon} />
          </DotWidget>
          {tab.label}
        </button>
      ))}
    </nav>
  )
}
