import { defineServerEnum } from '../json_schemas'

export const ScoreRecognitionStatus = defineServerEnum({
  inProgress: 'InProgress',
  completed: 'Completed',
  failed: 'Failed',
  notApplicable: 'NotApplicable',
})
export type ScoreRecognitionStatus = (typeof ScoreRecognitionStatus.members)[number]
