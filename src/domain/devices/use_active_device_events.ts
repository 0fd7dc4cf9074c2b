import { useDependency } from '../../kernel/page_context'
import { useObservableValue } from '../../kernel/state'
import type { ChangedEvent } from '../../models/camera/changed_event'
import { BreadCrumbProvider } from './bread_crumb_provider'

const none: readonly ChangedEvent[] = []

/** The current events of a device, for badges. */
export function useActiveDeviceEvents(id: string): readonly ChangedEvent[] {
  const crumbs = useDependency(BreadCrumbProvider)
  return useObservableValue(crumbs.eventsByDevice, events => events.get(id) ?? none)
}
