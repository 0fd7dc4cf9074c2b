import { createElement } from 'react'
import { createRoot } from 'react-dom/client'
import './theme/fonts.css'
import './theme/base.css'
import { AppWidget } from './app/app_widget'
import { DeepLinkOpener } from './app/link_opener'
import { openFirstPage, prefetchFirstPage } from './app/open_first_page'
import { prefetchLikelyPages } from './app/prefetch_pages'
import { createRootScope } from './app/root_module'
import { handleSessionExpiryAndLogout } from './app/session_watcher'
import { startUp } from './app/start_up'
import { BackButtonHandler } from './kernel/back_button'
import { ignoreAccidentalDoubleTaps } from './kernel/double_taps'
import { Feedback } from './kernel/feedback'
import { Router } from './kernel/router'
import { stayAboveKeyboard } from './platform/keyboard'
import { applyColors } from './theme/colors'

applyColors(document.documentElement)
stayAboveKeyboard(document.documentElement)
const root = createRootScope()
prefetchFirstPage(root)
startUp(root)
handleSessionExpiryAndLogout(root)
// Before `BackButtonHandler` adds history entries, which keep the current URL.
root.get(DeepLinkOpener).start()
root.get(BackButtonHandler).connect(window)
const { pages } = root.get(Router)
const { overlays, progress } = root.get(Feedback)
ignoreAccidentalDoubleTaps(window, () => [pages.value, overlays.value, progress.value])
const place = document.getElementById('app')
if (place) createRoot(place).render(createElement(AppWidget, { root }))
// Not awaited: the chunks of pages import shared code from this file and would wait for it.
void openFirstPage(root).then(() => prefetchLikelyPages(root))
