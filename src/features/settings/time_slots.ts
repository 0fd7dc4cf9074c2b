import { parseTimeOfDay, serializeTimeOfDay } from '../../utils/setting_value_formats'

const firstSlot = '12:00'

/** Returns the times as "08:05", in their stored order. If the text is empty or invalid, returns noon. */
export function parseTimeSlots(text: string): readonly string[] {
  try {
    return text.trim() ? text.split(',').map(slot => serializeTimeOfDay(parseTimeOfDay(slot))) : [firstSlot]
  } catch {
    return [firstSlot]
  }
}

/** Formats times for the device: sorted and without duplicates. */
export const serializeTimeSlots = (slots: readonly string[]): string => [...new Set(slots)].toSorted().join(',')
