/** By address: what has come, or is on its way. */
const known = new Map<string, Promise<unknown>>()

/** Nobody who waits for a page shall wait much longer to hear that it doesn't come. */
const patienceMs = 2000

/** Chromium asks again for a module that didn't arrive. Others remember for as long as the page is open that there is none. */
const forgetsFailures = 'userAgentData' in navigator
/** The line has died between a module's files and the module. */
let hasLostOne = false
/** The files of modules that the user has asked for in vain. */
const missed = new Set<string>()

/**
 * Every `import()` of the built app comes through here, with the files that it needs. Outdoors some don't arrive. For
 * the next try to help in every browser, a module is only asked for when its files are on the phone. Where none can help,
 * it starts the app anew.
 */
export async function bringCode<T>(load: () => Promise<T>, files: readonly string[] = []): Promise<T> {
  const name = files.join()
  // Asked before the first answer: many modules lie in the same files, and are wanted at the same moment.
  const wasMissed = missed.has(name)
  let hasFiles = false
  try {
    await Promise.all(files.map(file => bringOnce(addressOf(file))))
    hasFiles = true
    return await load()
  } catch (error) {
    // What has no files beside itself is a service that nobody waits for, and that some have their browser refuse.
    if (files.length === 0) throw error
    const isRemembered = hasFiles && !forgetsFailures
    const isHopeless = isRemembered ? hasLostOne : wasMissed && (await isReplaced())
    if (isHopeless && (await canStartAnew())) {
      location.reload()
      return new Promise(() => {})
    }
    hasLostOne ||= isRemembered
    missed.add(name)
    throw error
  }
}

/** A version's files lie side by side, and know only each other's names. */
const addressOf = (file: string): string => new URL(file.replace(/^.*\//, './'), import.meta.url).pathname

/** While the app was open, a newer version has come to its host, and the files of this one have gone. */
async function isReplaced(): Promise<boolean> {
  const own = document.querySelector<HTMLScriptElement>('script[type=module][src]')
  if (!own || !navigator.userActivation?.isActive) return false
  // Not by the worker, which may have kept this very file.
  const question = { method: 'HEAD', cache: 'no-store', signal: AbortSignal.timeout(patienceMs) } as const
  return fetch(own.src, question).then(
    answer => !isCode(answer),
    () => false,
  )
}

/** Only for a tap that waits for it, and on a line that would bring the app back. */
async function canStartAnew(): Promise<boolean> {
  if (!navigator.userActivation?.isActive) return false
  return fetchWhole('/worker.js', { cache: 'no-store' }).then(
    () => true,
    () => false,
  )
}

function bringOnce(address: string): Promise<unknown> {
  const coming = known.get(address) ?? (isInPage(address) ? Promise.resolve() : bring(address))
  known.set(address, coming)
  coming.catch(() => known.delete(address))
  return coming
}

const isInPage = (address: string): boolean =>
  document.querySelector(`script[src="${address}"], link[href="${address}"]`) !== null

async function bring(address: string): Promise<void> {
  if (address.endsWith('.css')) await link('stylesheet', address)
  else if (forgetsFailures) void link('modulepreload', address).catch(() => {})
  else await fetchWhole(address)
}

function link(rel: string, address: string): Promise<void> {
  const element = Object.assign(document.createElement('link'), { rel, href: address })
  return new Promise((resolve, reject) => {
    element.addEventListener('load', () => resolve())
    element.addEventListener('error', () => {
      element.remove()
      reject(new Error(`${address} did not arrive`))
    })
    document.head.append(element)
  })
}

/** A guest network answers with a page of its own, and so do some hosts for what they don't have. */
const isCode = ({ ok, headers }: Response): boolean =>
  ok && headers.get('content-type')?.includes('javascript') === true

/** From now on the browser has it at hand. */
async function fetchWhole(address: string, options: RequestInit = {}): Promise<void> {
  const answer = await fetch(address, options)
  if (!isCode(answer)) throw new Error(`${address} did not arrive: ${answer.status}`)
  await answer.arrayBuffer()
}
