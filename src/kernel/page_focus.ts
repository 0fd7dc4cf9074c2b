import { type RefObject, useEffect, useLayoutEffect, useRef } from 'react'
import { commonTexts } from './common_texts'
import type { OpenPage } from './open_page'
import { useValue } from './state'

let hasOpenedFirst = false

/**
 * Tells those who don't see it that another page is on top: the window is named after its heading, and the focus stands
 * there. Who comes back goes on where they left the page. A page that puts the focus into a field keeps it there.
 */
export function usePageFocus(layer: RefObject<HTMLElement | null>, page: OpenPage, isOnTop: boolean): void {
  const left = useRef<HTMLElement>(undefined)
  const isLoading = useValue(page.state, ({ status }) => status === 'loading')

  useLayoutEffect(() => {
    const view = layer.current
    if (!isOnTop || !view) return
    return () => {
      const { activeElement } = document
      // A field would bring up the keyboard.
      const canReturn = activeElement instanceof HTMLElement && !activeElement.matches('input, textarea')
      left.current = canReturn && view.contains(activeElement) ? activeElement : undefined
    }
  }, [layer, isOnTop])

  // biome-ignore lint/correctness/useExhaustiveDependencies: a shell's pages take each other's places in one layer.
  useEffect(() => {
    const view = layer.current
    if (!isOnTop || isLoading || !view) return
    const findContent = () => view.querySelector<HTMLElement>('main') ?? view
    let content = findContent()
    const findHeading = () => content.querySelector<HTMLElement>('h1') ?? content
    let heading = findHeading()
    if (!hasOpenedFirst) watchForKeys()
    // The browser itself tells of what is there when the app opens.
    if (hasOpenedFirst && !content.contains(document.activeElement)) focusOn([left.current, heading])
    hasOpenedFirst = true
    left.current = undefined
    let forget = nameWindowAfter(heading)

    // A bar may take another one’s place, as when photos are chosen; all of a page may, as when a form has led to its
    // outcome. What had the focus has often gone with it.
    const watch = () => {
      bars.observe(content, { childList: true })
      if (content !== view && content.parentElement) bars.observe(content.parentElement, { childList: true })
    }
    const bars = new MutationObserver(() => {
      if (!content.isConnected) {
        content = findContent()
        watch()
      }
      const present = findHeading()
      if (present === heading) return
      heading = present
      forget()
      forget = nameWindowAfter(heading)
      if (!content.contains(document.activeElement)) focusOn([heading])
    })
    watch()
    return () => {
      bars.disconnect()
      forget()
    }
  }, [layer, page, isOnTop, isLoading])
}

/**
 * Browsers frame what gets the focus also for somebody who has typed on the phone's own keyboard, or has only unlocked the
 * app. So headings wait for the key that takes people from control to control.
 */
function watchForKeys(): void {
  document.addEventListener('keydown', ({ key }) => {
    if (key === 'Tab') document.documentElement.dataset.keys = ''
  })
}

/** On the first that is still there. */
function focusOn(places: readonly (HTMLElement | undefined)[]): void {
  for (const place of places) {
    if (!place) continue
    if (place.tabIndex < 0) place.tabIndex = -1
    place.focus({ preventScroll: true })
    if (document.activeElement === place) return
  }
}

/** Some headings change by themselves, such as the place of a photo among all. */
function nameWindowAfter(heading: HTMLElement): () => void {
  const name = () => {
    const own = heading.getAttribute('aria-label') ?? (heading.matches('h1') ? heading.textContent : '')
    document.title = own && own !== commonTexts.appName ? `${own} – ${commonTexts.appName}` : commonTexts.appName
  }
  name()
  if (!heading.matches('h1')) return () => {}
  const changes = new MutationObserver(name)
  changes.observe(heading, { characterData: true, childList: true, subtree: true, attributeFilter: ['aria-label'] })
  return () => changes.disconnect()
}
