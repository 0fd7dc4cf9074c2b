/*
 * Supplies the labels of the capture menu, two of them built from a zone number.
 */
import { defineTexts } from '../../kernel/texts'

export const panoramaRequestMenuTexts = defineTexts({
  onDemand: 'Capture now',
  photo360: '360° photo',
  photoOfZone: (zone: number) => `Photo of zone ${zone}`,
  videoOfZone: (zone: number) => `Video of zone ${zone}`,
})
