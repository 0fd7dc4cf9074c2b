import type { ReactNode } from 'react'
import { DebugMode } from '../../diagnostics/debug_mode'
import { useDependency } from '../../kernel/page_context'
import { useObservableValue } from '../../kernel/state'

/** Content that is only visible in debug mode, for support. */
export function DebugModeWidget({ children }: { readonly children: ReactNode }) {
  return useObservableValue(useDependency(DebugMode).isOn) ? children : null
}
