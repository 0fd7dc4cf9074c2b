import { type RefObject, useEffect, useLayoutEffect, useRef } from 'react'
import { commonTexts } from './common_texts'
import type { PageStackEntry } from './page_stack_entry'
import { useObservableValue } from './state'

let hasOpenedFirst = false
/** Set while the focus is postponed. Contains the function that focuses the page that has opened meanwhile. */
let postponed: { focusPage?: () => void } | undefined

/**
 * Call this before a progress indicator makes the pages inert, since a page that opens then can't take the focus. Returns
 * a function that focuses this page afterwards, and tells whether there is one.
 */
export function postponePageFocus(): () => boolean {
  const current: typeof postponed = {}
  postponed = current
  return () => {
    postponed = undefined
    current.focusPage?.()
    return current.focusPage !== undefined
  }
}

/**
 * Announces the top page to screen readers: the page's heading becomes the window title and gets the focus. When the
 * user returns to a page, the element that had the focus before gets it again. If a page focuses a field itself, the
 * field keeps the focus.
 */
export function usePageFocusManagement(
  layer: RefObject<HTMLElement | null>,
  page: PageStackEntry,
  isOnTop: boolean,
): void {
  const lastFocused = useRef<HTMLElement>(undefined)
  const isLoading = useObservableValue(page.state, ({ status }) => status === 'loading')

  useLayoutEffect(() => {
    const view = layer.current
    if (!isOnTop || !view) return
    return () => {
      const { activeElement } = document
      // Don't return the focus to a text field later: it would open the keyboard.
      const canReturn = activeElement instanceof HTMLElement && !activeElement.matches('input, textarea')
      lastFocused.current = canReturn && view.contains(activeElement) ? activeElement : undefined
    }
  }, [layer, isOnTop])

  // biome-ignore lint/correctness/useExhaustiveDependencies: the pages in a layout replace one another in the same layer.
  useEffect(() => {
    const view = layer.current
    if (!isOnTop || isLoading || !view) return
    const findContent = () => view.querySelector<HTMLElement>('main') ?? view
    let content = findContent()
    const findHeading = () => content.querySelector<HTMLElement>('h1') ?? content
    let heading = findHeading()
    if (!hasOpenedFirst) watchForKeys()
    // When the app opens its first page, leave the focus as it is: screen readers announce this page anyway.
    if (hasOpenedFirst && !content.contains(document.activeElement)) {
      const elements = [lastFocused.current, heading]
      if (postponed) postponed.focusPage = () => focusOn(elements)
      else focusOn(elements)
    }
    hasOpenedFirst = true
    lastFocused.current = undefined
    let stopUpdatingTitle = keepWindowTitleEqualTo(heading)

    // A page may replace its title bar or its whole content, for example to show the result of a form. If the focused
    // element is gone then, the new heading gets the focus.
    const watch = () => {
      headingObserver.observe(content, { childList: true })
      if (content !== view && content.parentElement) headingObserver.observe(content.parentElement, { childList: true })
    }
    const headingObserver = new MutationObserver(() => {
      if (!content.isConnected) {
        content = findContent()
        watch()
      }
      const currentHeading = findHeading()
      if (currentHeading === heading) return
      heading = currentHeading
      stopUpdatingTitle()
      stopUpdatingTitle = keepWindowTitleEqualTo(heading)
      if (!content.contains(document.activeElement)) focusOn([heading])
    })
    watch()
    return () => {
      headingObserver.disconnect()
      stopUpdatingTitle()
    }
  }, [layer, page, isOnTop, isLoading])
}

/**
 * Sets `data-keys` on the document once the user presses Tab. Only then do focused headings show a ring.
 * `:focus-visible` alone isn't enough for this, because it also matches after the user has typed on the phone's
 * on-screen keyboard.
 */
function watchForKeys(): void {
  document.addEventListener('keydown', ({ key }) => {
    if (key === 'Tab') document.documentElement.dataset.keys = ''
  })
}

/** Focuses the first of these elements that still exists. */
function focusOn(elements: readonly (HTMLElement | undefined)[]): void {
  for (const element of elements) {
    if (!element) continue
    if (element.tabIndex < 0) element.tabIndex = -1
    element.focus({ preventScroll: true })
    if (document.activeElement === element) return
  }
}

/**
 * Keeps the window title equal to the heading, which may change, as in "3 of 20". Returns a function that stops this.
 */
function keepWindowTitleEqualTo(heading: HTMLElement): () => void {
  const updateTitle = () => {
    const title = heading.getAttribute('aria-label') ?? (heading.matches('h1') ? heading.textContent : '')
    document.title = title && title !== commonTexts.appName ? `${title} – ${commonTexts.appName}` : commonTexts.appName
  }
  updateTitle()
  if (!heading.matches('h1')) return () => {}
  const changes = new MutationObserver(updateTitle)
  changes.observe(heading, { characterData: true, childList: true, subtree: true, attributeFilter: ['aria-label'] })
  return () => changes.disconnect()
}
