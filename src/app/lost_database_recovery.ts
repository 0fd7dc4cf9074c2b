import { SpecialModeUseCase } from '../domain/session/demo_mode/special_mode_use_case'
import { TokenStorageUseCase } from '../domain/session/token_storage_use_case'
import type { DependencyScope } from '../kernel/scope'
import { AppLifeCycle } from '../platform/life_cycle'
import { DurableStore } from '../storage/durable_store'

/** The user has returned and may start to type, so there is little time to find out whether the app would open again. */
const checkTimeoutMs = 2000

const textFields = 'textarea, input:not([type=checkbox], [type=radio], [type=range], [type=file])'

/**
 * After some crashes in the background, iPhones refuse all databases until the page is reloaded. Nothing could be
 * stored or paid then. So this reloads the page as soon as the user returns. The app goes on without databases if a
 * reload would cost the user something: the text in a form, or the session of a guest (a user without "Remember me") or
 * of the demo.
 */
export function reloadIfDatabasesAreLost(root: DependencyScope): void {
  const database = root.get(DurableStore)
  const tokens = root.get(TokenStorageUseCase)
  let hasWorked = false
  const typedIn = new WeakSet<EventTarget>()
  addEventListener('input', ({ target }) => target && typedIn.add(target), true)
  const wouldLoseText = async () => {
    const fields = document.querySelectorAll<HTMLInputElement | HTMLTextAreaElement>(textFields)
    const hasText = [...fields].some(field => typedIn.has(field) && field.value !== '')
    // Reload the sign-in pages in any case: there is little to type, and without a database, the new session would be
    // lost at the next start.
    return hasText && (await tokens.hasSession().catch(() => false))
  }
  root.get(AppLifeCycle).state.subscribe(async state => {
    if (state !== 'resumed') return
    try {
      await database.check()
      hasWorked = true
    } catch (error) {
      const wouldEndSession = tokens.isGuest || root.get(SpecialModeUseCase).mode.value === 'demo'
      if (!hasWorked || !(error instanceof DOMException) || wouldEndSession || (await wouldLoseText())) return
      if (await wouldOpenAgain()) location.reload()
    }
  })
}

/**
 * Whether the service worker has cached a complete version (see `worker.js`), or the server responds. Otherwise, for
 * example offline in a web view without service workers, a reload would replace the app with the browser's error page.
 */
async function wouldOpenAgain(): Promise<boolean> {
  const isCached = navigator.serviceWorker?.controller && (await caches.match('/complete').catch(() => undefined))
  if (isCached) return true
  const options = { method: 'HEAD', cache: 'no-store', signal: AbortSignal.timeout(checkTimeoutMs) } as const
  return fetch('/', options).then(
    ({ ok }) => ok,
    () => false,
  )
}
