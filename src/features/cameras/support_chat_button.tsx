import { MessageCircle } from 'lucide-react'
import { type RefObject, useEffect, useState } from 'react'
import { marked } from '../../kernel/labels'
import { Icon } from '../../widgets/icons/icon'
import { camerasTexts as texts } from './cameras_texts'
import styles from './support_chat_button.module.css'

interface SupportChatButtonProps {
  readonly scroller: RefObject<HTMLElement | null>
  readonly onOpen: () => void
}

/** Lies over the list, and steps aside while that moves down: cards have buttons of their own there. */
export function SupportChatButton({ scroller, onOpen }: SupportChatButtonProps) {
  const [isAside, setIsAside] = useState(false)
  useEffect(() => {
    const list = scroller.current
    if (!list) return
    let lastPx = list.scrollTop
    const scrolled = () => {
      const topPx = Math.max(0, list.scrollTop)
      if (topPx !== lastPx) setIsAside(topPx > lastPx && topPx + list.clientHeight < list.scrollHeight - 1)
      lastPx = topPx
    }
    list.addEventListener('scroll', scrolled, { passive: true })
    return () => list.removeEventListener('scroll', scrolled)
  }, [scroller])
  return (
    <button
      type="button"
      className={styles.button}
      data-aside={isAside}
      onClick={onOpen}
      {...marked('deviceList_support_chat', { says: texts.supportChat })}
    >
      <Icon of={MessageCircle} />
    </button>
  )
}
