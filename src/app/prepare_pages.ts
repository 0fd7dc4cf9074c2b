import { accountRoute } from '../features/account/account_routes'
import { camerasRoute } from '../features/cameras/cameras_routes'
import { galleryRoute } from '../features/gallery/gallery_routes'
import { liveViewRoute } from '../features/live_view/live_view_routes'
import { mediaDetailsRoute } from '../features/media_details/media_details_routes'
import { settingsRoute } from '../features/settings/settings_routes'
import { launchRoute, loginRoute } from '../features/sign_in/sign_in_routes'
import { Router } from '../kernel/router'
import type { Scope } from '../kernel/scope'
import { AppWorker } from '../platform/app_worker'
import { homeShell } from './home/home_shell'

const likelyNext = new Map([
  [launchRoute.path, { pauseMs: 1000, pages: [loginRoute] }],
  [loginRoute.path, { pauseMs: 1000, pages: [homeShell, camerasRoute] }],
  // The cameras' own requests go first, and a finger on the list mustn't feel the work.
  [
    camerasRoute.path,
    { pauseMs: 4000, pages: [galleryRoute, mediaDetailsRoute, liveViewRoute, settingsRoute, accountRoute] },
  ],
])
const workerPauseMs = 4000

/** Brings the code of pages before they are asked for, so that they open at once, also where the signal has gone. */
export function preparePages(root: Scope): void {
  const router = root.get(Router)
  setTimeout(() => void root.get(AppWorker).start(), workerPauseMs)
  router.pages.subscribe(() => {
    const path = router.currentRoutePath
    const next = likelyNext.get(path)
    if (!next || !likelyNext.delete(path)) return
    const loading = loadInTurn(next)
    // By now whoever is at home has seen what they came for.
    if (path === camerasRoute.path) void loading.then(() => root.get(AppWorker).keepRest())
  })
}

interface Next {
  readonly pauseMs: number
  readonly pages: readonly { readonly load: () => Promise<unknown> }[]
}

async function loadInTurn({ pauseMs, pages }: Next): Promise<void> {
  for (const page of pages) {
    await new Promise(resolve => setTimeout(resolve, pauseMs))
    // One that doesn't come now comes when it is opened.
    await page.load().catch(() => {})
  }
}
