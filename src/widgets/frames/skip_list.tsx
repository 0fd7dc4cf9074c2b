import type { RefObject } from 'react'
import text from '../../theme/text.module.css'
import byKeys from './by_keys.module.css'
import { frameTexts as texts } from './frame_texts'

/** Stands before a long list: who goes by keys gets past it with one. Only seen when the focus is on it. */
export function SkipList({ list }: { readonly list: RefObject<HTMLElement | null> }) {
  return (
    <button type="button" className={`${byKeys.control} ${text.bodyMedium}`} onClick={() => focusBehind(list.current)}>
      {texts.skipList}
    </button>
  )
}

const reachable = 'a[href], button:not(:disabled), input:not(:disabled), [tabindex="0"]'

function focusBehind(list: HTMLElement | null): void {
  const isBehind = (element: Element) =>
    list !== null && Boolean(list.compareDocumentPosition(element) & Node.DOCUMENT_POSITION_FOLLOWING)
  const next = [...document.querySelectorAll<HTMLElement>(reachable)].find(
    element => isBehind(element) && !list?.contains(element) && !element.closest('[inert]'),
  )
  next?.focus()
}
