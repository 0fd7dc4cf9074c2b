// Polyfills for old browsers. Other browsers don't load this file. scripts/old_browsers.ts lists the added features.

const addIfMissing = (owner: object, name: string, value: unknown) => {
  if (!(name in owner)) Object.defineProperty(owner, name, { value, configurable: true, writable: true })
}

addIfMissing(URL, 'canParse', (address: string, base?: string) => {
  try {
    return Boolean(new URL(address, base))
  } catch {
    return false
  }
})

addIfMissing(AbortSignal, 'timeout', (delayMs: number) => {
  const late = new AbortController()
  setTimeout(() => late.abort(new DOMException('The operation timed out.', 'TimeoutError')), delayMs)
  return late.signal
})

addIfMissing(AbortSignal, 'any', (signals: Iterable<AbortSignal>) => {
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
addIfMissing(
  Array.prototype,
  'toReversed',
  changedCopy(copy => copy.reverse()),
)
addIfMissing(
  Array.prototype,
  'toSorted',
  changedCopy((copy, order) => copy.sort(order)),
)
addIfMissing(
  Array.prototype,
  'toSpliced',
  changedCopy((copy, ...change: [number, number]) => copy.splice(...change)),
)
addIfMissing(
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
  const translateStyleSheet = async (sheet: HTMLLinkElement) => {
    const text = await (await fetch(sheet.href)).text()
    const translated = translations.reduce((css, translate) => translate(css), text)
    if (translated === text) return
    const style = document.createElement('style')
    style.textContent = translated
    sheet.after(style)
  }
  const translateStyleSheets = (nodes: Iterable<Node>) => {
    for (const node of nodes) {
      // Ignore a style sheet that can't be loaded.
      if (node instanceof HTMLLinkElement && node.rel === 'stylesheet') void translateStyleSheet(node).catch(() => {})
    }
  }
  translateStyleSheets(document.head.children)
  new MutationObserver(changes => {
    for (const { addedNodes } of changes) translateStyleSheets(addedNodes)
  }).observe(document.head, { childList: true })
}
