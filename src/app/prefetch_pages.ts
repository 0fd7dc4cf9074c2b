import { accountRoute } from '../features/account/account_routes'
import { camerasRoute } from '../features/cameras/cameras_routes'
import { galleryRoute } from '../features/gallery/gallery_routes'
import { liveViewRoute } from '../features/live_view/live_view_routes'
import { mediaDetailsRoute } from '../features/media_details/media_details_routes'
import { deviceSettingsRoute } from '../features/settings/settings_routes'
import { appUpdateRequiredRoute, launchPageRoute, loginRoute } from '../features/sign_in/sign_in_routes'
import { Router } from '../kernel/router'
import type { DependencyScope } from '../kernel/scope'
import { ServiceWorkerRegistrar } from '../platform/service_worker_registrar'
import { waitForUrgentDownloads } from '../platform/urgent_downloads'
import { waitMilliseconds } from '../utils/wait_milliseconds'
import { homeLayoutRoute } from './home/home_layout_route'

const likelyNext = new Map([
  // Load the home page while the user types their password. On a slow connection, it takes even longer.
  [launchPageRoute.path, { pauseMs: 1000, pages: [loginRoute, homeLayoutRoute, camerasRoute] }],
  [loginRoute.path, { pauseMs: 1000, pages: [homeLayoutRoute, camerasRoute] }],
  // Don't load pages of this version. Only start the service worker, which loads the new one.
  [appUpdateRequiredRoute.path, { pauseMs: 0, pages: [] }],
  // Pause before each page, so that the list of cameras loads its data first and scrolls smoothly.
  [
    camerasRoute.path,
    { pauseMs: 4000, pages: [galleryRoute, mediaDetailsRoute, liveViewRoute, deviceSettingsRoute, accountRoute] },
  ],
])
const workerPauseMs = 4000

/** Prefetches the code of pages that the user will probably open next, so that they open at once, even offline. */
export function prefetchLikelyPages(root: DependencyScope): void {
  const router = root.get(Router)
  const worker = root.get(ServiceWorkerRegistrar)
  router.pages.subscribe(() => {
    const path = router.currentRoutePath
    const next = likelyNext.get(path)
    if (!next || !likelyNext.delete(path)) return
    const loading = loadInTurn(next)
    // The service worker downloads the whole app. While the list of cameras is shown, start it after a pause, so that
    // it doesn't slow down the first requests.
    if (path !== camerasRoute.path) return void loading.then(() => worker.start())
    void waitMilliseconds(workerPauseMs)
      .then(waitForUrgentDownloads)
      .then(() => worker.start())
    // Cache the large files last, so that they don't delay the pages.
    void loading.then(() => worker.keepRest())
  })
}

interface Next {
  readonly pauseMs: number
  readonly pages: readonly { readonly load: () => Promise<unknown> }[]
}

async function loadInTurn({ pauseMs, pages }: Next): Promise<void> {
  for (const page of pages) {
    await waitMilliseconds(pauseMs)
    await waitForUrgentDownloads()
    // Ignore failures: the page loads again when it opens.
    await page.load().catch(() => {})
  }
}
