/** Loaded and loading files, by URL. */
const files = new Map<string, Promise<unknown>>()

/**
 * Time limit for checking whether a new version has replaced the missing files. It is short, since the user is waiting
 * for a page.
 */
const checkTimeoutMs = 2000

/**
 * Chromium retries a failed `import()`, but version 103 doesn't. Only relies on this since version 119, which has
 * `withResolvers`. Other browsers remember the failure as long as the page is open.
 */
const retriesFailedImports = 'userAgentData' in navigator && 'withResolvers' in Promise
/**
 * Whether an `import()` has failed although its files had been loaded. If this happens again, only reloading the app
 * helps.
 */
let hasRememberedFailure = false
/** The modules that failed to load. Each one is identified by the list of its files. */
const failedModules = new Set<string>()

/**
 * Imports a module in a way that allows a retry after a failure. Every `import()` of the built app goes through this
 * function, with the files that the module needs. On a bad connection, some files may not load, and some browsers then
 * remember the failed import. So a module is only imported once its files have been loaded. If a retry can't help, the
 * app reloads.
 */
export async function importModuleWithRecovery<T>(load: () => Promise<T>, needed: readonly string[] = []): Promise<T> {
  const name = needed.join()
  // Whether an earlier import has failed. Read this before the first `await`, so that the failure of a simultaneous
  // import doesn't count.
  const hasFailedBefore = failedModules.has(name)
  let hasFiles = false
  try {
    await Promise.all(needed.map(file => loadOnce(urlOf(file))))
    hasFiles = true
    return await load()
  } catch (error) {
    // `needed` is only empty for optional services. Some users block these in their browser, so don't reload the app.
    if (needed.length === 0) throw error
    const isRemembered = hasFiles && !retriesFailedImports
    const needsReload = isRemembered ? hasRememberedFailure : hasFailedBefore && (await isReplaced())
    if (needsReload && (await canReload())) {
      location.reload()
      return new Promise(() => {})
    }
    hasRememberedFailure ||= isRemembered
    failedModules.add(name)
    throw error
  }
}

/** Returns the URL of one of the app's files. All files of a version are in the same folder as this one. */
const urlOf = (file: string): string => new URL(file.replace(/^.*\//, './'), import.meta.url).pathname

/** Whether the server no longer has the files of the running version, because a new version was deployed. */
async function isReplaced(): Promise<boolean> {
  const appScript = document.querySelector<HTMLScriptElement>('script[type=module][src]')
  if (!appScript || !navigator.userActivation?.isActive) return false
  // Use HEAD: the service worker would answer a GET request from its cache.
  const options = { method: 'HEAD', cache: 'no-store', signal: AbortSignal.timeout(checkTimeoutMs) } as const
  return fetch(appScript.src, options).then(
    response => !isCode(response),
    () => false,
  )
}

/**
 * Whether the app can reload now. This requires a recent tap, so that the reload doesn't surprise the user, and a
 * connection that is good enough to load the app again.
 */
async function canReload(): Promise<boolean> {
  if (!navigator.userActivation?.isActive) return false
  return fetchWhole('/worker.js', { cache: 'no-store' }).then(
    () => true,
    () => false,
  )
}

function loadOnce(url: string): Promise<unknown> {
  const loading = files.get(url) ?? (isInPage(url) ? Promise.resolve() : loadFile(url))
  files.set(url, loading)
  loading.catch(() => files.delete(url))
  return loading
}

const isInPage = (url: string): boolean => document.querySelector(`script[src="${url}"], link[href="${url}"]`) !== null

async function loadFile(url: string): Promise<void> {
  if (url.endsWith('.css')) await link('stylesheet', url)
  else if (retriesFailedImports) void link('modulepreload', url).catch(() => {})
  else await fetchWhole(url)
}

function link(rel: string, url: string): Promise<void> {
  const element = Object.assign(document.createElement('link'), { rel, href: url })
  return new Promise((resolve, reject) => {
    element.addEventListener('load', () => resolve())
    element.addEventListener('error', () => {
      element.remove()
      reject(new Error(`${url} did not arrive`))
    })
    document.head.append(element)
  })
}

/**
 * Whether the response contains JavaScript. Some web servers respond with HTML if a file is missing. Public Wi-Fi
 * networks respond with their login page until the user has signed in.
 */
const isCode = ({ ok, headers }: Response): boolean =>
  ok && headers.get('content-type')?.includes('javascript') === true

/** Loads a file into the browser's cache. */
async function fetchWhole(url: string, options: RequestInit = {}): Promise<void> {
  const response = await fetch(url, options)
  if (!isCode(response)) throw new Error(`${url} did not arrive: ${response.status}`)
  await response.arrayBuffer()
}
