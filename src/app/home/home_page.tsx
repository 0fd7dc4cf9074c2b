import { type ReactNode, useCallback } from 'react'
import { camerasRoute } from '../../features/cameras/cameras_routes'
import type { OpenPage } from '../../kernel/open_page'
import { useBackHandler, useRouter } from '../../kernel/page_context'
import { useValue } from '../../kernel/state'
import styles from './home_page.module.css'
import { HomeTabBar } from './home_tab_bar'
import { homeTabs } from './home_tabs'

export { bindHome as binds } from './home_module'

const toTabPath = (pages: readonly OpenPage[]) => pages[1]?.path

/** The signed-in app: one page at a time, and the way to the others below it. */
export default function HomePage({ children }: { readonly children: ReactNode }) {
  const router = useRouter()
  const path = useValue(router.pages, toTabPath)
  const isFirstTab = path === homeTabs[0]?.path
  // On the first tab back leaves the app, on the others it leads there.
  useBackHandler(
    !isFirstTab,
    useCallback(() => router.navigate(camerasRoute), [router]),
  )
  return (
    <>
      <div className={styles.tab}>{children}</div>
      <HomeTabBar path={path} />
    </>
  )
}
