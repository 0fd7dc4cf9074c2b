import { useRef } from 'react'
import { useFeatureFlag } from '../../../diagnostics/feature_flags/use_feature_flag'
import { useRouter } from '../../../kernel/page_context'
import { chatDebugRoute } from './debug_routes'
import styles from './support_chat_title.module.css'

const requiredTaps = 4
const maxPauseMs = 2000

/** The chat's title. If the debug panel is enabled, four quick taps on the title open it. */
export function SupportChatTitle({ title }: { readonly title: string }) {
  const router = useRouter()
  const isAllowed = useFeatureFlag('supportChatDebugPanel')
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
