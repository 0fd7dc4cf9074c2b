import { expect, it, vi } from 'vitest'
import { CloudProvider } from '../../../cloud/cloud_provider'
import { AppFailure } from '../../../kernel/failure'
import { Feedback } from '../../../kernel/feedback'
import { Router } from '../../../kernel/router'
import type { Get } from '../../../kernel/scope'
import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import { PlanAnalytics } from '../analytics/plan_analytics'
import { ReceiptFlow } from './receipt_flow'
import type { Confirmation, SubscriptionReceiptBloc } from './subscription_receipt_bloc'

const camera = { id: '608_1', name: 'Creek' } as AppCameraModel

it.each<[Confirmation, string | undefined]>([
  ['paid', 'The package of 30 videos is paid.'],
  ['notPaid', 'The package of 30 videos wasn’t paid. Nothing was charged.'],
  ['untraceable', 'The package of 30 videos may have been paid for. Check your card’s statement.'],
  ['cardExpires', 'The package of 30 videos wasn’t paid. Nothing was charged.'],
  [{ refusal: new AppFailure('refused', 'no') }, 'The package of 30 videos wasn’t paid. Nothing was charged.'],
  [{ refusal: new AppFailure('cancelled', 'signed out') }, undefined],
  ['priceChanged', undefined],
])('who doesn’t wait for their bank hears how it ended: %s', async (end, words) => {
  const showMessage = vi.fn()
  const instances = new Map<unknown, unknown>([
    [CloudProvider, { isDemoMode: false }],
    [Feedback, { showMessage }],
    [Router, { finish: () => {} }],
    [PlanAnalytics, { trackReceipt: () => {} }],
  ])
  const state = { value: { packageCount: 1, receipt: { status: 'loading' } } }
  const bloc = { state, isChoosing: true, confirm: async () => end } as unknown as SubscriptionReceiptBloc
  const args = { kind: 'package', camera, itemType: 'odVideo' } as const
  const flow = new ReceiptFlow((key => instances.get(key)) as Get, args, bloc)
  const confirmed = flow.confirm()
  flow.leave()
  await confirmed
  expect(showMessage.mock.calls.map(([said]) => said)).toEqual(words === undefined ? [] : [words])
})
