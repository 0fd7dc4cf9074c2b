import { MessageCircle } from 'lucide-react'
import { use, useEffect, useRef, useState } from 'react'
import { Gatekeeper } from '../../diagnostics/gatekeeper'
import { marked } from '../../kernel/labels'
import { ScopeContext, useInstance } from '../../kernel/page_context'
import { useValue } from '../../kernel/state'
import { Icon } from '../../widgets/icons/icon'
import { openSupportChat } from '../support_chat/support_chat_routes'
import { camerasTexts as texts } from './cameras_texts'
import styles from './support_chat_button.module.css'

/** Lies over the page it stands in, and steps aside while a list moves down there: cards have buttons of their own. */
export function SupportChatButton() {
  const scope = use(ScopeContext)
  const flags = useInstance(Gatekeeper)
  const isOffered = useValue(flags.told, () => flags.isOn('supportChatbot'))
  const button = useRef<HTMLButtonElement>(null)
  const [isAside, setIsAside] = useState(false)
  useEffect(() => {
    const page = button.current?.parentElement
    if (!isOffered || !page) return
    let lastPx = 0
    const scrolled = ({ target: list }: Event) => {
      if (!(list instanceof HTMLElement)) return
      const topPx = Math.max(0, list.scrollTop)
      // A list that has become too short to move always is.
      const isAtEnd = topPx + list.clientHeight >= list.scrollHeight - 1
      if (topPx !== lastPx) setIsAside(topPx > lastPx && !isAtEnd)
      lastPx = topPx
    }
    page.addEventListener('scroll', scrolled, { passive: true, capture: true })
    return () => page.removeEventListener('scroll', scrolled, { capture: true })
  }, [isOffered])
  if (!isOffered) return null
  return (
    <button
      ref={button}
      type="button"
      className={styles.button}
      data-aside={isAside}
      onClick={() => scope && openSupportChat(scope.get)}
      {...marked('deviceList_support_chat', { says: texts.supportChat })}
    >
      <Icon of={MessageCircle} />
    </button>
  )
}
