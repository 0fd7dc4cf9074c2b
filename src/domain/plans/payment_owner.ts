import * as z from 'zod/mini'
import type { DurableRecord, DurableStore } from '../../storage/durable_store'
import type { TokenStorageUseCase } from '../session/token_storage_use_case'

/** Keys of the records with pending payments. Each payment contains the ID of the user who has paid. */
const paymentRecordKeys = ['purchases', 'debt_payments'] as const
export type PaymentRecordKey = (typeof paymentRecordKeys)[number]

/** Returns the ID with which the signed-in user's pending payments are stored. */
export async function findPaymentOwner(tokens: Pick<TokenStorageUseCase, 'read'>): Promise<string> {
  return (await tokens.read('userId')) ?? (await tokens.read('email')) ?? ''
}

/**
 * Makes the phone forget a user's pending payments, but doesn't cancel them. Call this after the user's account was
 * deleted, when nobody waits for their results anymore.
 */
export async function deletePendingPaymentRecords(
  owner: string,
  durableStore: Pick<DurableStore, 'change'>,
): Promise<void> {
  for (const key of paymentRecordKeys) {
    const record: DurableRecord<readonly { owner: string }[] | undefined> = {
      key,
      kind: z.optional(z.array(z.looseObject({ owner: z.string() }))),
      byDefault: undefined,
    }
    await durableStore.change(record, payments => {
      const others = payments?.filter(payment => payment.owner !== owner)
      return others && others.length > 0 ? others : undefined
    })
  }
}
