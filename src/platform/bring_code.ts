/** By address: what has come, or is on its way. */
const known = new Map<string, Promise<unknown>>()

/** Chromium asks again for a module that didn't arrive. Others remember for as long as the page is open that there is none. */
const forgetsFailures = 'userAgentData' in navigator
/** The line has died between a module's files and the module. */
let hasLostOne = false

/**
 * Every `import()` of the built app comes through here, with the files that it needs. Outdoors some don't arrive. For
 * the next try to help in every browser, a module is only asked for when its files are on the phone.
 */
export async function bringCode<T>(load: () => Promise<T>, files: readonly string[] = []): Promise<T> {
  await Promise.all(files.map(file => bringOnce(`/${file}`)))
  try {
    return await load()
  } catch (error) {
    // What has no files beside itself is a service that nobody waits for, and that some have their browser refuse.
    if (forgetsFailures || files.length === 0) throw error
    if (hasLostOne && (await canStartAnew())) {
      location.reload()
      return new Promise(() => {})
    }
    hasLostOne = true
    throw error
  }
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

/** From now on the browser has it at hand. */
async function fetchWhole(address: string, options: RequestInit = {}): Promise<void> {
  const answer = await fetch(address, options)
  // A guest network answers with a page of its own.
  const isCode = answer.headers.get('content-type')?.includes('javascript')
  if (!answer.ok || !isCode) throw new Error(`${address} did not arrive: ${answer.status}`)
  await answer.arrayBuffer()
}
