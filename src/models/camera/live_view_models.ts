import * as z from 'zod/mini'
import { optional } from '../json'
import { OnDemandState, OnDemandStateError } from './on_demand'

/** A zone's number, counted from 1, behind a word such as "Zone" or "StreamZ". */
const numbered = (word: string) =>
  z.pipe(
    z.optional(z.unknown()),
    z.transform(text => {
      const number = typeof text === 'string' && text.startsWith(word) ? text.slice(word.length) : ''
      return /^\d+$/.test(number) ? Number(number) : undefined
    }),
  )

/** Where a turning camera looks, and where it is on its way to. */
export const RotationStateModel = z.object({
  currentZone: numbered('Zone'),
  rotationState: numbered('RotatingToZone'),
})
export type RotationStateModel = z.infer<typeof RotationStateModel>

/** What a camera is doing while somebody looks through it. */
export const LiveViewStateModel = z.object({
  onDemandState: OnDemandState.or('off'),
  onDemandError: z.pipe(
    z.optional(z.unknown()),
    z.transform(error => (error === undefined ? 'none' : (OnDemandStateError.fromWire(error) ?? 'unknownError'))),
  ),
  rotationState: optional(RotationStateModel),
})
export type LiveViewStateModel = z.infer<typeof LiveViewStateModel>

/** The key to a camera's signalling channel. It is never stored and never logged. */
export const LiveViewCredentialsModel = z.object({
  region: optional(z.string()),
  accessKey: optional(z.string()),
  secretKey: optional(z.string()),
  channel: optional(z.string()),
  /** ISO text. */
  expiresAt: optional(z.string()),
  sessionToken: optional(z.string()),
})
export type LiveViewCredentialsModel = z.infer<typeof LiveViewCredentialsModel>

/** States in which the camera sends, or is about to, or has just done so. */
export const isStreamState = (state: OnDemandState): boolean => state.startsWith('stream')
