/*
 * Tests how `changePassword` finds out, after a lost response, which password is valid, and counts
 * the refused sign-ins this costs.
 */
import { expect, it } from 'vitest'
import { AppFailure } from '../../kernel/failure'
import type { ApiCallSender } from '../api_call'
import { changePassword } from './account'

const passwords = { currentPassword: 'Old#1234', newPassword: 'New#1234' }

// If the old password still works, the first sign-in settles it: not changed, 0 failures.
// Otherwise the old one is refused once, then the new one succeeds: changed, 1 failure.
it.each([
  { right: passwords.currentPassword, isDone: false, failedTries: 0 },
  { right: passwords.newPassword, isDone: true, failedTries: 1 },
])(
  'checks whether a password has changed with at most one failed sign-in: %o',
  async ({ right, isDone, failedTries }) => {
    let failed = 0
    const ask = (async ({ body }) => {
      if ((body as { password: string }).password === right) return
      failed++
      throw new AppFailure('refused', 'Wrong password')
    }) as ApiCallSender
    const { ifOutcomeUnknown } = changePassword('jo@x.com', passwords, true)
    if (typeof ifOutcomeUnknown !== 'function') throw new Error('The apiCall has no check')
    expect([await ifOutcomeUnknown(ask), failed]).toEqual([isDone, failedTries])
  },
)
