/*
 * Checks which state the "Live view" button gets and whether it is shown at all. Both tables start
 * from `ready`, a camera for which live view is possible, and change only what a row is about.
 * Rows with several problems at once pin down which of them is reported first.
 */
import { expect, it } from 'vitest'
import { AppCameraModel } from './app_camera_model'
import { isLiveViewAvailable, type LiveViewButtonState, liveViewButtonState } from './live_view_button_state'

/**
 * Has no used time and no payment status, so the full hour is left and nothing counts as unpaid.
 */
const plan = {
  liveViewSupported: true,
  liveViewEnabled: true,
  liveViewDuration: 3600,
  liveViewFirmwareMinVersion: '31.014.104',
}
/**
 * This firmware starts with 30 and the required one with 31, yet it has to pass: the first part of
 * the version doesn't decide.
 */
const ready = {
  ...{ id: '503_1', cloudId: 9, imei: '1', name: 'Creek', email: '' },
  ...{ firmware: '30.024.105', battery: 'level75', onDemandState: 'onDemandEnabled', subscription: plan },
}
/**
 * The rows are merged shallowly, so a changed plan has to repeat the other plan fields, or they
 * would be lost.
 */
const withPlan = (more: object) => ({ subscription: { ...plan, ...more } })
const tenMinutes = { lowMinutesPopupType: 'tenMinutes' } as const

// The unpaid plan also lacks live view, but payment is reported first. A guest can't upgrade the
// plan, so that problem is skipped. With 45 of 30 seconds used, the time left has to count as 0,
// not as -15. Low minutes are announced only to the owner, and only if the button would be active.
it.each<[LiveViewButtonState, object, object?]>([
  ['active', {}],
  ['inactive', { onDemandState: 'photoRequested' }],
  ['liveViewIsAlreadyActive', { onDemandState: 'streamStarted' }],
  ['onDemandDisabled', { onDemandState: undefined }],
  ['subscriptionNotPaid', withPlan({ subscriptionStatus: 'activeNotPaid', liveViewEnabled: false })],
  ['upgradePlan', withPlan({ liveViewEnabled: false })],
  ['active', { isForeign: true, myAccessRights: 'fullRights', ...withPlan({ liveViewEnabled: false }) }],
  ['active', withPlan({ liveViewSupported: false, liveViewEnabled: false })],
  ['active', { subscription: undefined }],
  ['needFirmware', { firmware: '31.014.103' }],
  ['needFirmware', { firmware: undefined }],
  ['pendingFirmware', { firmware: '31.014.103' }, { isFirmwarePending: true }],
  ['lowBattery', { battery: 'level15' }],
  ['active', { battery: 'level15', externalBatteryLevel: 'bar2' }],
  ['outOfMinutes', withPlan({ liveViewDuration: 30, liveViewDurationUsed: 45 })],
  ['cameraNotReady', {}, { isCameraNotReady: true }],
  ['left10minutes', {}, tenMinutes],
  ['inactive', { onDemandState: 'photoRequested' }, tenMinutes],
  ['active', { isForeign: true }, tenMinutes],
])('%s: %j, %j', (state, camera, circumstances) => {
  // Rows without a third element pass undefined, so the function's default of no special
  // circumstances applies.
  expect(liveViewButtonState(AppCameraModel.parse({ ...ready, ...camera }), circumstances)).toBe(state)
})

// The owner's button depends on the plan's support for live view. For a guest, each further
// obstacle hides it, such as no minutes or old firmware.
it.each([
  ['of the user with live view in its plan', {}, true],
  ['without a plan', { subscription: undefined }, false],
  ['with a paused plan', { isPlanKnown: true, hasSubscription: false }, false],
  ['without support for live view', { id: '300_1', model: 300 }, false],
  ['shared with full rights', { isForeign: true, myAccessRights: 'fullRights' }, true],
  ['shared with viewing rights', { isForeign: true, myAccessRights: 'viewOnly' }, false],
  [
    'shared without minutes',
    { isForeign: true, myAccessRights: 'fullRights', ...withPlan({ liveViewDuration: 0 }) },
    false,
  ],
  ['shared with old firmware', { isForeign: true, myAccessRights: 'fullRights', firmware: '31.014.103' }, false],
])('the card of a camera %s has a live view button: %j, %s', (_, camera, isAvailable) => {
  // Availability depends on the model, which `ready` lacks. It comes before the row's fields so
  // that a row can replace it.
  expect(isLiveViewAvailable(AppCameraModel.parse({ ...ready, model: 503, ...camera }))).toBe(isAvailable)
})
