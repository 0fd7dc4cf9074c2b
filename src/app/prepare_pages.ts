import { accountRoute } from '../features/account/account_routes'
import { camerasRoute } from '../features/cameras/cameras_routes'
import { galleryRoute } from '../features/gallery/gallery_routes'
import { liveViewRoute } from '../features/live_view/live_view_routes'
import { mediaDetailsRoute } from '../features/media_details/media_details_routes'
import { loginRoute } from '../features/sign_in/sign_in_routes'
import { Router } from '../kernel/router'
import type { Scope } from '../kernel/scope'
import { AppWorker } from '../platform/app_worker'
import { homeShell } from './home/home_shell'

const likelyNext = new Map([
  [loginRoute.path, [homeShell, camerasRoute]],
  [camerasRoute.path, [galleryRoute, mediaDetailsRoute, liveViewRoute, accountRoute]],
])
/** The open page's own requests go first, and a finger on the screen mustn't feel the work. */
const pauseMs = 4000

/** Brings the code of pages before they are asked for, so that they open at once, also where the signal has gone. */
export function preparePages(root: Scope): void {
  const router = root.get(Router)
  setTimeout(() => void root.get(AppWorker).start(), pauseMs)
  router.pages.subscribe(() => {
    const path = router.currentRoutePath
    const next = likelyNext.get(path)
    if (next && likelyNext.delete(path)) void loadInTurn(next)
  })
}

async function loadInTurn(pages: readonly { readonly load: () => Promise<unknown> }[]): Promise<void> {
  for (const page of pages) {
    await new Promise(resolve => setTimeout(resolve, pauseMs))
    // One that doesn't come now comes when it is opened.
    await page.load().catch(() => {})
  }
}
