import type { ReactNode } from 'react'
import { DebugMode } from '../../diagnostics/debug_mode'
import { useInstance } from '../../kernel/page_context'
import { useValue } from '../../kernel/state'

/** What only support wants to know. */
export function DebugModeWidget({ children }: { readonly children: ReactNode }) {
  return useValue(useInstance(DebugMode).isOn) ? children : null
}
