import { createElement } from 'react'
import { createRoot } from 'react-dom/client'
import './theme/fonts.css'
import './theme/base.css'
import './theme/contrast_themes.css'
import { AppWidget } from './app/app_widget'
import { LinkAndNotificationOpener } from './app/link_and_notification_opener'
import { reloadIfDatabasesAreLost } from './app/lost_database_recovery'
import { openFirstPage, prefetchFirstAppPage } from './app/open_first_page'
import { prefetchLikelyPages } from './app/prefetch_pages'
import { createRootDependencyScope } from './app/root_module'
import { renewSessionsAndHandleLogouts } from './app/session_watcher'
import { runAppStartupSteps } from './app/start_up'
import { InAppMessageBloc } from './domain/messages/in_app_message_bloc'
import { BackButtonHandlerStack } from './kernel/back_button'
import { startAccidentalDoubleTapFilter } from './kernel/double_taps'
import { Feedback } from './kernel/feedback'
import { Router } from './kernel/router'
import { keepPagesAboveKeyboard } from './platform/keyboard'
import { preventPageZoom } from './platform/page_zoom'
import { applyThemeColors } from './theme/colors'

applyThemeColors(document.documentElement)
keepPagesAboveKeyboard(document.documentElement)
preventPageZoom()
const root = createRootDependencyScope()
prefetchFirstAppPage(root)
runAppStartupSteps(root)
renewSessionsAndHandleLogouts(root)
reloadIfDatabasesAreLost(root)
// Receives the native app's messages from now on, although the first page isn't open yet.
root.get(InAppMessageBloc)
// Handles a link in the page's URL, then resets the URL. This has to happen before `BackButtonHandlerStack` adds
// history entries, because they keep the current URL.
root.get(LinkAndNotificationOpener).start()
root.get(BackButtonHandlerStack).connect(window)
const { pages } = root.get(Router)
const { overlays, progress } = root.get(Feedback)
startAccidentalDoubleTapFilter(window, () => [pages.value, overlays.value, progress.value])
const place = document.getElementById('app')
if (place) createRoot(place).render(createElement(AppWidget, { root }))
// Don't use `await` here. The page's code imports from this file's chunk, so each would wait for the other forever.
void openFirstPage(root).then(() => prefetchLikelyPages(root))
