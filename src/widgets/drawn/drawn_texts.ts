import { defineTexts } from '../../kernel/texts'

/** What screen readers hear of the drawn controls, and the few letters in them. */
export const drawnTexts = defineTexts({
  zone: (label: string) => `Zone ${label}`,
  direction: 'Direction',
  degrees: (degrees: number) => `${degrees}°`,
  pageOf: (page: number, count: number) => `Page ${page} of ${count}`,
  sectionOf: (section: number, count: number) => `Section ${section} of ${count}`,
  north: 'N',
  more: (count: number) => ` + ${count}`,
})

/** From north clockwise. */
export const compassPoints = ['N', 'NE', 'E', 'SE', 'S', 'SW', 'W', 'NW'] as const
