import * as z from 'zod/mini'
import { createOptionalSchema } from '../json_schemas'
import { RotationStateModel } from './camera_rotation_state'
import { OnDemandState, OnDemandStateError } from './current_camera_activity'

export const LiveViewStateModel = z.object({
  onDemandState: OnDemandState.or('off'),
  onDemandError: z.pipe(
    z.optional(z.unknown()),
    z.transform(error => (error === undefined ? 'none' : (OnDemandStateError.fromWire(error) ?? 'unknownError'))),
  ),
  rotationState: createOptionalSchema(RotationStateModel),
})
export type LiveViewStateModel = z.infer<typeof LiveViewStateModel>

/** Credentials for a camera's signaling channel. Never store or log them. */
export const LiveViewCredentialsModel = z.object({
  region: createOptionalSchema(z.string()),
  accessKey: createOptionalSchema(z.string()),
  secretKey: createOptionalSchema(z.string()),
  channel: createOptionalSchema(z.string()),
  /** A date and time in ISO format. */
  expiresAt: createOptionalSchema(z.string()),
  sessionToken: createOptionalSchema(z.string()),
})
export type LiveViewCredentialsModel = z.infer<typeof LiveViewCredentialsModel>

/** Whether the camera is streaming, about to start, or has just stopped. */
export const isStreamState = (state: OnDemandState): boolean => state.startsWith('stream')
