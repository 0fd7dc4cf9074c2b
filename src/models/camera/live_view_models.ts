import * as z from 'zod/mini'
import { createOptionalSchema } from '../json_schemas'
import { OnDemandState, OnDemandStateError } from './photo_and_video_request_state'

/** Parses the number of a zone after a prefix, such as 3 in "Zone3". */
const numbered = (word: string) =>
  z.pipe(
    z.optional(z.unknown()),
    z.transform(text => {
      const number = typeof text === 'string' && text.startsWith(word) ? text.slice(word.length) : ''
      return /^\d+$/.test(number) ? Number(number) : undefined
    }),
  )

/**
 * The direction in which a rotating camera looks, and the direction to which it's turning. Both are numbers of zones.
 */
export const RotationStateModel = z.object({
  currentZone: numbered('Zone'),
  rotationState: numbered('RotatingToZone'),
})
export type RotationStateModel = z.infer<typeof RotationStateModel>

/** State of a camera during live view. */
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
