import { defineTexts } from '../../kernel/texts'

export const zoneMenuTexts = defineTexts({
  onDemand: 'Look now',
  photo360: '360° photo',
  photoOfZone: (zone: number) => `Photo of zone ${zone}`,
  videoOfZone: (zone: number) => `Video of zone ${zone}`,

  taken: (camera: string) => `${camera} has been asked. The result comes to the gallery.`,
  notSupported: (camera: string) => `${camera} takes no requests now. Try again after its next sync.`,
  photoLimitReached: (camera: string) => `${camera} has no photos left in its plan.`,
  videoLimitReached: (camera: string) => `${camera} has no videos left in its plan.`,
  error: (camera: string) => `${camera} wasn’t asked. Try again.`,
})
