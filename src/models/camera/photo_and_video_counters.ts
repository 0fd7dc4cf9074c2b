import { defineServerEnum } from '../json_schemas'

export const TransmissionCounterType = defineServerEnum({
  image: 'Image',
  video: 'Video',
  hdPhoto: 'HDPhoto',
  hdVideo: 'HDVideo',
  photoOnDemand: 'PhotoOnDemand',
  videoOnDemand: 'VideoOnDemand',
  videoPackage: 'AdditionalVideoPackage',
  unknown: 'unknown',
})
export type TransmissionCounterType = (typeof TransmissionCounterType.members)[number]
