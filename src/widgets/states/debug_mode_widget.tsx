import type { ReactNode } from 'react'
import { DebugMode } from '../../diagnostics/debug_mode'
import { useDependency } from '../../kernel/page_context'
import { useValue } from '../../kernel/state'

/** Content that is only visible in debug mode, for support. */
export function DebugModeWidget({ children }: { readonly children: ReactNode }) {
  return useValue(useDependency(DebugMode).isOn) ? children : null
}
