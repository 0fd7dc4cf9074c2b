import { defineTexts } from '../../kernel/texts'

/** Labels for the zone selector and the other controls in this folder, mostly for screen readers. */
export const graphicalControlTexts = defineTexts({
  zone: (label: string) => `Zone ${label}`,
  direction: 'Direction',
  degrees: (degrees: number) => `${degrees}°`,
  north: 'N',
  more: (count: number) => ` + ${count}`,
})

export const compassPoints = ['N', 'NE', 'E', 'SE', 'S', 'SW', 'W', 'NW'] as const
