import { type RefObject, useEffect } from 'react'
import text from '../../theme/text.module.css'
import byKeys from './by_keys.module.css'
import { frameTexts as texts } from './frame_texts'

/**
 * Stands before a long list: who goes by keys gets past it with one. It is only seen when the focus is on it. From the
 * middle of the list, Control and End lead out, as they do in feeds elsewhere.
 */
export function SkipList({ list }: { readonly list: RefObject<HTMLElement | null> }) {
  useEffect(() => {
    const element = list.current
    const press = (event: KeyboardEvent) => {
      if (event.key !== 'End' || !(event.ctrlKey || event.metaKey)) return
      event.preventDefault()
      focusBehind(element)
    }
    element?.addEventListener('keydown', press)
    return () => element?.removeEventListener('keydown', press)
  }, [list])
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
