import { useRef } from 'react'
import { useFlag } from '../../../diagnostics/use_flag'
import { useRouter } from '../../../kernel/page_context'
import styles from './debug_panel_title.module.css'
import { chatDebugRoute } from './debug_routes'

const requiredTaps = 4
const maxPauseMs = 2000

/** The chat's title. If the debug panel is enabled, four quick taps on the title open it. */
export function DebugPanelTitle({ title }: { readonly title: string }) {
  const router = useRouter()
  const isAllowed = useFlag('supportChatDebugPanel')
  const taps = useRef({ count: 0, lastMs: 0 })
  if (!isAllowed) return title
  const tap = () => {
    const { count, lastMs } = taps.current
    const now = Date.now()
    const next = now - lastMs > maxPauseMs ? 1 : count + 1
    taps.current = { count: next % requiredTaps, lastMs: now }
    if (next === requiredTaps) void router.push(chatDebugRoute)
  }
  return (
    <button type="button" className={styles.title} onClick={tap}>
      {title}
    </button>
  )
}
