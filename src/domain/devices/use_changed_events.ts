import { useDependency } from '../../kernel/page_context'
import { useValue } from '../../kernel/state'
import type { ChangedEvent } from '../../models/camera/changed_event'
import { BreadCrumbProvider } from './bread_crumb_provider'

const none: readonly ChangedEvent[] = []

/** The current events of a device, for badges. */
export function useCurrentDeviceEvents(id: string): readonly ChangedEvent[] {
  const crumbs = useDependency(BreadCrumbProvider)
  return useValue(crumbs.eventsByDevice, events => events.get(id) ?? none)
}
