import { type ReactNode, useRef, useState } from 'react'
import { PhotoOrVideoRequestBloc } from '../../domain/devices/photo_or_video_requests/photo_or_video_request_bloc'
import { DeviceDetailsChangeQueue } from '../../domain/devices/settings/device_details_change_queue'
import { UserCountryUseCase } from '../../domain/home/user_country_use_case'
import { LiveViewUseCase } from '../../domain/live_view/live_view_use_case'
import { UnsentMessageSender } from '../../domain/support_chat/unsent_messages'
import { camerasRoute } from '../../features/cameras/cameras_routes'
import { FocusRestorer } from '../../kernel/focus_restorer'
import { useBackHandler, useDependencyGetter, useRouter } from '../../kernel/page_context'
import type { PageStackEntry } from '../../kernel/page_stack_entry'
import type { DependencyScope } from '../../kernel/scope'
import { useObservableValue } from '../../kernel/state'
import { MediaTokenExpiryScheduler } from '../../media/media_token_expiry_scheduler'
import { UserFolder } from '../../storage/user_folder'
import type { TabBarItem } from '../../widgets/frames/tab_bar_item'
import { HomeBloc } from './home_bloc'
import styles from './home_page.module.css'
import { TabBar } from './tab_bar'
import { useTabBarItems } from './tab_bar_items'

/**
 * Provides the user's stores, and creates the instances that have to run while a user is signed in. No component uses
 * these, so nothing else would create them.
 */
export function registerPageDependencies(scope: DependencyScope): void {
  scope.get(UserFolder).provideStores(scope)
  scope.get(HomeBloc)
  scope.get(MediaTokenExpiryScheduler)
  scope.get(PhotoOrVideoRequestBloc)
  scope.get(DeviceDetailsChangeQueue)
  scope.get(LiveViewUseCase)
  scope.get(UserCountryUseCase)
  scope.get(UnsentMessageSender)
  scope.get(FocusRestorer)
}

const toTabPath = (pages: readonly PageStackEntry[]) => pages[1]?.path

/** The home of a signed-in user: the current tab, with the tab bar below it. */
export default function HomePage({ children }: { readonly children: ReactNode }) {
  const router = useRouter()
  const path = useObservableValue(router.pages, toTabPath)
  const tabs = useTabBarItems()
  const place = tabs.findIndex(tab => tab.path === path)
  const [shown, setShown] = useState({ place, from: 'nowhere' })
  if (shown.place !== place) setShown({ place, from: place > shown.place ? 'right' : 'left' })
  // The back button returns to the first tab. On the first tab it leaves the app.
  useBackHandler(place > 0, () => router.navigate(camerasRoute))
  const get = useDependencyGetter()
  const shownTab = useRef<HTMLDivElement>(null)
  const choose = (tab: TabBarItem) => {
    if (tab.path !== path) return tab.open(get)
    // Never open the current tab again, since that would lose its state.
    if (tab.onTapWhileOpen) tab.onTapWhileOpen(get)
    else scrollToTop(shownTab.current)
  }
  return (
    <div className={styles.home}>
      <div
        key={path}
        ref={shownTab}
        className={styles.tab}
        data-from={shown.from}
        onAnimationEnd={({ target, currentTarget }) => {
          // Remove the animation once it has ended: otherwise it would run again when a page on top of this tab closes.
          if (target === currentTarget) setShown({ place, from: 'nowhere' })
        }}
      >
        {children}
      </div>
      <TabBar tabs={tabs} path={path} onChosen={choose} />
    </div>
  )
}

/**
 * Scrolls all lists in the tab to the top. If a list is scrolled far down, it first jumps close to the top, so that
 * only the last screen height is scrolled smoothly.
 */
function scrollToTop(tab: HTMLElement | null): void {
  const isCalm = matchMedia('(prefers-reduced-motion: reduce)').matches
  const scrolled = [...(tab?.querySelectorAll('*') ?? [])].filter(({ scrollTop }) => scrollTop > 0)
  for (const each of scrolled) {
    each.scrollTop = Math.min(each.scrollTop, each.clientHeight)
    each.scrollTo({ top: 0, behavior: isCalm ? 'instant' : 'smooth' })
  }
}
