import { type RefObject, useEffect } from 'react'
import text from '../../theme/text.module.css'
import { dialogAndSheetTexts as texts } from './dialog_and_sheet_texts'
import byKeys from './keyboard_only.module.css'

/**
 * Button before a long list, for keyboard users: it moves the focus to the first control after the list. Only visible
 * while it has the focus. Within the list, Ctrl+End does the same, which is the standard shortcut for feeds.
 */
export function SkipOverListButton({ list }: { readonly list: RefObject<HTMLElement | null> }) {
  useEffect(() => {
    const element = list.current
    const onKeyDown = (event: KeyboardEvent) => {
      if (event.key !== 'End' || !(event.ctrlKey || event.metaKey)) return
      event.preventDefault()
      focusBehind(element)
    }
    element?.addEventListener('keydown', onKeyDown)
    return () => element?.removeEventListener('keydown', onKeyDown)
  }, [list])
  return (
    <button type="button" className={`${byKeys.control} ${text.bodyMedium}`} onClick={() => focusBehind(list.current)}>
      {texts.skipList}
    </button>
  )
}

const focusableSelector = 'a[href], button:not(:disabled), input:not(:disabled), [tabindex="0"]'

function focusBehind(list: HTMLElement | null): void {
  const isBehind = (element: Element) =>
    list !== null && Boolean(list.compareDocumentPosition(element) & Node.DOCUMENT_POSITION_FOLLOWING)
  const next = [...document.querySelectorAll<HTMLElement>(focusableSelector)].find(
    element => isBehind(element) && !list?.contains(element) && !element.closest('[inert]'),
  )
  next?.focus()
}
