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
 * reload would cost the user something: the input in a form, or the session of a guest (a user without "Remember me")
 * or of the demo.
 *
 * Two attributes mark forms whose text fields don't tell whether a reload would lose their input. `data-keeps-draft`: the
 * form stores its input, and restores it after a reload. `data-lost-on-reload`: the app can't see the input, as in the
 * form for payment cards.
 */
export function reloadIfDatabasesAreLost(root: DependencyScope): void {
  const database = root.get(DurableStore)
  const tokens = root.get(TokenStorageUseCase)
  let hasWorked = false
  let isRefused = false
  const typedIn = new WeakSet<EventTarget>()
  /** Whether there was input since drafts could last be stored. */
  let hasUnstoredInput = false
  let isChoosingFile = false
  const onInput = ({ target }: Event) => {
    if (target) typedIn.add(target)
    hasUnstoredInput = true
    isChoosingFile = false
  }
  addEventListener('input', onInput, true)
  addEventListener('click', ({ target }) => (isChoosingFile = isFilePicker(target)), true)
  const wouldLoseInput = async () => {
    // If the user has taken a photo for a form, it only arrives a moment after they have returned.
    if (isChoosingFile || document.querySelector('[data-lost-on-reload]')) return true
    if (hasUnstoredInput && document.querySelector('[data-keeps-draft]')) return true
    const fields = document.querySelectorAll<HTMLInputElement | HTMLTextAreaElement>(textFields)
    const hasText = [...fields].some(
      field => typedIn.has(field) && field.value !== '' && !field.closest('[data-keeps-draft]'),
    )
    // Reload the sign-in pages even if they contain text: there is little to type, and without a database, the new
    // session would be lost at the next start.
    return hasText && (await tokens.hasSession().catch(() => false))
  }
  root.get(AppLifeCycle).state.subscribe(async state => {
    if (state !== 'resumed') {
      if (!isRefused) hasUnstoredInput = false
      return
    }
    try {
      await database.check()
      hasWorked = true
      isRefused = false
    } catch (error) {
      isRefused = true
      const wouldEndSession = tokens.isGuest || root.get(SpecialModeUseCase).mode.value === 'demo'
      if (!hasWorked || !(error instanceof DOMException) || wouldEndSession || (await wouldLoseInput())) return
      if (await wouldOpenAgain()) location.reload()
    } finally {
      isChoosingFile = false
    }
  })
}

const isFilePicker = (target: EventTarget | null): boolean =>
  target instanceof HTMLInputElement && target.type === 'file'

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
