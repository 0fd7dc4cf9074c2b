import { accountRoute } from '../features/account/account_routes'
import { camerasRoute } from '../features/cameras/cameras_routes'
import { galleryRoute } from '../features/gallery/gallery_routes'
import { liveViewRoute } from '../features/live_view/live_view_routes'
import { mediaDetailsRoute } from '../features/media_details/media_details_routes'
import { settingsRoute } from '../features/settings/settings_routes'
import { launchRoute, loginRoute, newAppVersionRoute } from '../features/sign_in/sign_in_routes'
import { Router } from '../kernel/router'
import type { Scope } from '../kernel/scope'
import { AppWorker } from '../platform/app_worker'
import { pause } from '../utils/pause'
import { homeShell } from './home/home_shell'

const likelyNext = new Map([
  // On a weak line the home takes longer than somebody who types a password.
  [launchRoute.path, { pauseMs: 1000, pages: [loginRoute, homeShell, camerasRoute] }],
  [loginRoute.path, { pauseMs: 1000, pages: [homeShell, camerasRoute] }],
  // Its way out is the next version, which the worker brings.
  [newAppVersionRoute.path, { pauseMs: 0, pages: [] }],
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
  const worker = root.get(AppWorker)
  router.pages.subscribe(() => {
    const path = router.currentRoutePath
    const next = likelyNext.get(path)
    if (!next || !likelyNext.delete(path)) return
    const loading = loadInTurn(next)
    // It fetches the whole app, which mustn't stand in the way of the home.
    if (path !== camerasRoute.path) return void loading.then(() => worker.start())
    setTimeout(() => void worker.start(), workerPauseMs)
    // By now whoever is at home has seen what they came for.
    void loading.then(() => worker.keepRest())
  })
}

interface Next {
  readonly pauseMs: number
  readonly pages: readonly { readonly load: () => Promise<unknown> }[]
}

async function loadInTurn({ pauseMs, pages }: Next): Promise<void> {
  for (const page of pages) {
    await pause(pauseMs)
    // One that doesn't come now comes when it is opened.
    await page.load().catch(() => {})
  }
}
