import { expect, it } from 'vitest'
import { CloudProvider } from '../../../cloud/cloud_provider'
import { AppFailure } from '../../../kernel/failure'
import { Feedback } from '../../../kernel/feedback'
import { Router } from '../../../kernel/router'
import type { Get } from '../../../kernel/scope'
import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import { PlanAnalytics } from '../analytics/plan_analytics'
import { ReceiptFlow } from './receipt_flow'
import type { Confirmation, SubscriptionReceiptBloc } from './subscription_receipt_bloc'
import { PurchaseNotices } from './tell_of_purchase'

const camera = { id: '608_1', name: 'Creek' } as AppCameraModel

// An expiring card and a refusal read like `notPaid`, as nothing was charged in either case.
// Signing out leaves the outcome open and a changed price means nothing was sent, so both stay
// silent. With one package, 30 is the package size itself.
it.each<[Confirmation, string | undefined]>([
  ['paid', 'The package of 30 videos is paid.'],
  ['notPaid', 'The package of 30 videos wasn’t paid. Nothing was charged.'],
  ['untraceable', 'The package of 30 videos may have been paid for. Check your card’s statement before you pay again.'],
  ['cardExpires', 'The package of 30 videos wasn’t paid. Nothing was charged.'],
  [{ refusal: new AppFailure('refused', 'no') }, 'The package of 30 videos wasn’t paid. Nothing was charged.'],
  [{ refusal: new AppFailure('cancelled', 'signed out') }, undefined],
  ['priceChanged', undefined],
])('who doesn’t wait for their bank hears how it ended: %s', async (end, words) => {
  // Collects messages and dialogs alike, so the test doesn't depend on which of them is used.
  const told: string[] = []
  const feedback = {
    showMessage: (text: string) => told.push(text),
    forgetMessage: () => {},
    dialog: async (_: unknown, { message }: { message: string }) => void told.push(message),
  }
  // Demo mode must be off, or `confirm` would return before it reaches the bloc.
  const instances = new Map<unknown, unknown>([
    [CloudProvider, { isDemoMode: false }],
    [Feedback, feedback],
    [PurchaseNotices, new PurchaseNotices(feedback as unknown as Feedback)],
    [Router, { finish: () => {} }],
    [PlanAnalytics, { trackReceipt: () => {} }],
  ])
  const state = { value: { packageCount: 1, receipt: { status: 'loading' } } }
  const bloc = { state, isChoosing: true, confirm: async () => end } as unknown as SubscriptionReceiptBloc
  const args = { kind: 'package', camera, itemType: 'odVideo' } as const
  const flow = new ReceiptFlow((key => instances.get(key)) as Get, args, bloc)
  const confirmed = flow.confirm()
  // Comes before the await: `confirm` is then still waiting for the bloc, and finds on resuming
  // that the user has left.
  flow.leave()
  await confirmed
  expect(told).toEqual(words === undefined ? [] : [words])
})
