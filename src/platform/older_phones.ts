// Polyfills for old browsers. Other browsers don't load this file. scripts/old_browsers.ts lists the added features.

const bring = (owner: object, name: string, value: unknown) => {
  if (!(name in owner)) Object.defineProperty(owner, name, { value, configurable: true, writable: true })
}

bring(URL, 'canParse', (address: string, base?: string) => {
  try {
    return Boolean(new URL(address, base))
  } catch {
    return false
  }
})

bring(AbortSignal, 'timeout', (delayMs: number) => {
  const late = new AbortController()
  setTimeout(() => late.abort(new DOMException('The operation timed out.', 'TimeoutError')), delayMs)
  return late.signal
})

bring(AbortSignal, 'any', (signals: Iterable<AbortSignal>) => {
  const either = new AbortController()
  for (const signal of signals) {
    const abort = () => either.abort(signal.reason)
    if (signal.aborted) abort()
    else signal.addEventListener('abort', abort, { once: true, signal: either.signal })
  }
  return either.signal
})

const changedCopy = (change: (copy: unknown[], ...rest: never[]) => unknown) =>
  function (this: unknown[], ...rest: never[]) {
    const copy = [...this]
    change(copy, ...rest)
    return copy
  }
bring(
  Array.prototype,
  'toReversed',
  changedCopy(copy => copy.reverse()),
)
bring(
  Array.prototype,
  'toSorted',
  changedCopy((copy, order) => copy.sort(order)),
)
bring(
  Array.prototype,
  'toSpliced',
  changedCopy((copy, ...change: [number, number]) => copy.splice(...change)),
)
bring(
  Array.prototype,
  'with',
  changedCopy((copy, at: number, value: unknown) => {
    copy[at < 0 ? copy.length + at : at] = value
  }),
)

/** Functions that rewrite a style sheet, so that it works without the CSS features that this browser lacks. */
const translations: ((sheet: string) => string)[] = []

// Replaces container units and dynamic viewport units with simple viewport units, whose sizes are nearly the same.
const unknown = ['cq', 'dv'].filter(unit => !CSS.supports('width', `1${unit}w`))
if (unknown.length > 0) {
  const sizes = new RegExp(`(\\d)(${unknown.join('|')})([wh])`, 'g')
  translations.push(sheet => sheet.replace(sizes, '$1v$3'))
}

// The properties `translate` and `rotate`: replaced by `transform`. Otherwise map pins would be misplaced, and wind
// arrows would all point in the same direction.
if (!CSS.supports('translate', '0')) {
  const transformOf = (move: string, by: string) => `${move}(${by.replace(/^(\S+) (\S+)$/, '$1, $2')})`
  const moves = /([{;])(translate|rotate):([^;}]+)/g
  translations.push(sheet =>
    sheet.replace(moves, (_, before, move, by) => `${before}transform:${transformOf(move, by)}`),
  )
  for (const move of ['translate', 'rotate']) {
    Object.defineProperty(CSSStyleDeclaration.prototype, move, {
      configurable: true,
      set(this: CSSStyleDeclaration, by: string) {
        this.transform = by && transformOf(move, by)
      },
    })
  }
}

if (translations.length > 0) {
  const mend = async (sheet: HTMLLinkElement) => {
    const text = await (await fetch(sheet.href)).text()
    const mended = translations.reduce((said, translate) => translate(said), text)
    if (mended === text) return
    const style = document.createElement('style')
    style.textContent = mended
    sheet.after(style)
  }
  const mendAll = (nodes: Iterable<Node>) => {
    for (const node of nodes) {
      // Ignore a style sheet that can't be loaded.
      if (node instanceof HTMLLinkElement && node.rel === 'stylesheet') void mend(node).catch(() => {})
    }
  }
  mendAll(document.head.children)
  new MutationObserver(changes => {
    for (const { addedNodes } of changes) mendAll(addedNodes)
  }).observe(document.head, { childList: true })
}
