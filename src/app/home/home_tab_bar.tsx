import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { marked } from '../../kernel/labels'
import { useInstance, useRouter } from '../../kernel/page_context'
import text from '../../theme/text.module.css'
import { Icon } from '../../widgets/icon'
import styles from './home_page.module.css'
import { type HomeTab, homeTabs } from './home_tabs'

export function HomeTabBar({ path }: { readonly path: string | undefined }) {
  const router = useRouter()
  const analytics = useInstance(AnalyticsUseCase)
  const choose = ({ event, open }: HomeTab) => {
    if (event) analytics.track(event)
    open(router)
  }
  return (
    <nav className={styles.bar}>
      {homeTabs.map(tab => (
        <button
          key={tab.path}
          type="button"
          className={text.labelSmall}
          aria-current={tab.path === path ? 'page' : undefined}
          onClick={() => choose(tab)}
          {...marked(tab.mark)}
        >
          <Icon path={tab.icon} />
          {tab.label}
        </button>
      ))}
    </nav>
  )
}
