import { parseTimeOfDay, timeOfDayText } from '../../utils/setting_texts'

const firstSlot = '12:00'

/** The times as "08:05", in the order in which they are written. What makes no sense is noon. */
export function readSlots(text: string): readonly string[] {
  try {
    return text.trim() ? text.split(',').map(slot => timeOfDayText(parseTimeOfDay(slot))) : [firstSlot]
  } catch {
    return [firstSlot]
  }
}

/** As the device wants them, whatever the phone's language is: in order, and each once. */
export const slotsText = (slots: readonly string[]): string => [...new Set(slots)].toSorted().join(',')
