import * as z from 'zod/mini'
import { createOptionalSchema, createSchemaWithFallback, defineServerEnum } from '../../models/json_schemas'
import { buildApiPath, defineApiCall } from '../api_call'

const BuckScoringStatus = defineServerEnum({
  notStarted: 'NotStarted',
  inProgress: 'InProgress',
  completed: 'Completed',
  failed: 'Failed',
  timedOut: 'TimedOut',
  unknown: 'Unknown',
})
export type BuckScoringStatus = (typeof BuckScoringStatus.members)[number]

const inches = createOptionalSchema(z.number())
const BuckGPointsModel = z.object({ g1: inches, g2: inches, g3: inches, g4: inches })
const BuckMassModel = z.object({ h1: inches, h2: inches, h3: inches, h4: inches })

/** Measurements of a buck's antlers, estimated from a photo. */
const BuckScoreResultModel = z.object({
  /** How reliable the estimate is, from 0 to 1. */
  confidence: createOptionalSchema(z.number()),
  score_class: createOptionalSchema(z.string()),
  /** Estimated age of the deer in years. */
  age_estimate: createOptionalSchema(z.number()),
  net_estimate: inches,
  gross_estimate: inches,
  inside_spread: inches,
  main_beam_left: inches,
  main_beam_right: inches,
  g_points_left: createOptionalSchema(BuckGPointsModel),
  g_points_right: createOptionalSchema(BuckGPointsModel),
  mass_left: createOptionalSchema(BuckMassModel),
  mass_right: createOptionalSchema(BuckMassModel),
})
export type BuckScoreResultModel = z.infer<typeof BuckScoreResultModel>

const status = BuckScoringStatus.or('unknown')
const BuckScoreResponseModel = z.object({
  status,
  result: createOptionalSchema(BuckScoreResultModel),
  /** Whether the server has a better AI model since the photo was scored, so that scoring it again is worthwhile. */
  canReScore: createSchemaWithFallback(z.boolean(), false),
})
export type BuckScoreResponseModel = z.infer<typeof BuckScoreResponseModel>

/** A photo, and who owns its camera. */
export interface BuckPhotoToScore {
  readonly imageGuid: string
  readonly deviceId: number
  readonly ownerUserId: number
}

const photoPath = ({ imageGuid, deviceId, ownerUserId }: BuckPhotoToScore) =>
  buildApiPath`${imageGuid}/${deviceId}/${ownerUserId}`

/** Starts scoring, or returns the status if it was started before. */
export const estimateBuckScore = (photo: BuckPhotoToScore) =>
  defineApiCall('POST', `/api/v1/buckscoring-service/estimate/${photoPath(photo)}`, {
    ifOutcomeUnknown: 'repeat',
    responseSchema: z.object({ status }),
  })

export const getBuckScoringStatus = (photo: BuckPhotoToScore) =>
  defineApiCall('GET', `/api/v1/buckscoring-service/${photoPath(photo)}/status`, {
    responseSchema: z.object({ status }),
  })

export const getBuckScore = (photo: BuckPhotoToScore) =>
  defineApiCall('GET', `/api/v1/buckscoring-service/${photoPath(photo)}/score`, {
    responseSchema: BuckScoreResponseModel,
  })
