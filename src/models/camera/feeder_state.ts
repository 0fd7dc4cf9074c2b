/*
 * Parses a feeder's reported state and translates its on-demand state into the camera's
 * vocabulary. `FeederStateModel` reads the server's data first. `cameraStateByFeederState` then
 * lets code made for cameras handle the on-demand part, while `isFeederIdle` judges the separate
 * `state` field.
 */
import * as z from 'zod/mini'
import { createOptionalSchema, defineServerEnum, roundedDownNumberSchema } from '../json_schemas'
import type { OnDemandState } from './current_camera_activity'

export const FeederDeviceState = defineServerEnum({
  disconnected: 'Disconnected',
  connected: 'Connected',
  feedRequested: 'FeedRequested',
  feeding: 'Feeding',
  gettingFeedLevel: 'GettingFeedLevel',
})
export type FeederDeviceState = (typeof FeederDeviceState.members)[number]

/**
 * `undefined` is in the element type only so that `includes` accepts a missing state. It isn't in
 * the list, so a missing state doesn't count as idle.
 */
const idleStates: readonly (FeederDeviceState | undefined)[] = ['connected', 'disconnected']

/** Whether the feeder is idle. False if its state is unknown. */
export const isFeederIdle = (state: FeederDeviceState | undefined): boolean => idleStates.includes(state)

const FeederOnDemandState = defineServerEnum({ disabled: 'Disabled', pending: 'Pending', enabled: 'Enabled' })
type FeederOnDemandState = (typeof FeederOnDemandState.members)[number]

const FeedNowStatus = defineServerEnum({ none: 'None', success: 'Success', failed: 'Failed', timedOut: 'TimedOut' })

/**
 * A missing `onDemandState` means 'enabled', but an unrecognized one means 'disabled': `{}` gives
 * 'enabled' and 'Asleep' gives 'disabled'. The transform has to follow the enum, which leaves a
 * missing value undefined.
 */
export const FeederStateModel = z.object({
  deviceId: createOptionalSchema(roundedDownNumberSchema),
  state: FeederDeviceState.optionalOr('disconnected'),
  lastFeedStatus: FeedNowStatus.optionalOr('none'),
  onDemandState: z.pipe(
    FeederOnDemandState.optionalOr('disabled'),
    z.transform(state => state ?? 'enabled'),
  ),
})
export type FeederStateModel = z.infer<typeof FeederStateModel>

/**
 * For each on-demand state of a feeder, the camera state with the same meaning. For example, "disabled" corresponds
 * to "off".
 */
export const cameraStateByFeederState = {
  disabled: 'off',
  pending: 'onDemandPending',
  enabled: 'onDemandEnabled',
} as const satisfies Record<FeederOnDemandState, OnDemandState>
