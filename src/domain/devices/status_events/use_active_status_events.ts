import { useDependency } from '../../../kernel/page_context'
import { useObservableValue } from '../../../kernel/state'
import type { ChangedEvent } from '../../../models/camera/device_status_changes'
import { BreadCrumbProvider } from './bread_crumb_provider'

const none: readonly ChangedEvent[] = []

/** The status events of a device that the user should currently see, such as a full memory card or new firmware. */
export function useActiveStatusEvents(id: string): readonly ChangedEvent[] {
  const statusEvents = useDependency(BreadCrumbProvider)
  return useObservableValue(statusEvents.eventsByDevice, events => events.get(id) ?? none)
}
