import * as z from 'zod/mini'
import { CloudProvider } from '../../cloud/cloud_provider'
import { type DependencyGetter, provideWhileSignedIn } from '../../kernel/scope'
import { type DurableRecord, DurableStore } from '../../storage/durable_store'
import { TokenStorageUseCase } from '../session/token_storage_use_case'
import { findPaymentOwner, type PaymentRecordKey } from './payment_owner'

interface PendingPayment {
  /** When the payment was sent, as a `Date.now()` value. Identifies the payment. */
  readonly at: number
}

interface OwnedPayment<T> {
  /** The user who has paid. */
  readonly owner: string
  readonly payment: T
}

/** The stored payments of one kind, such as purchases or unpaid bills, of all users. */
type PaymentRecord<T extends PendingPayment> = DurableRecord<readonly OwnedPayment<T>[]>

export const definePaymentRecord = <T extends PendingPayment>(
  key: PaymentRecordKey,
  schema: z.ZodMiniType<T>,
): PaymentRecord<T> => ({
  key,
  kind: z.array(z.object({ owner: z.string(), payment: schema })) as z.ZodMiniType<readonly OwnedPayment<T>[]>,
  byDefault: [],
})

/** After this time, the payments of users who haven't signed in again are deleted. */
const keptForOthersMs = 24 * 60 * 60_000

/**
 * Stores payments whose result isn't known yet, so that the app doesn't pay twice even if the phone ends it a moment
 * later. Users only get their own payments, also after others have used the phone.
 */
export class PendingPaymentStore {
  static readonly provided = provideWhileSignedIn(get => new PendingPaymentStore(get(DurableStore), findOwner(get)))

  constructor(
    private readonly durableStore: Pick<DurableStore, 'read' | 'change'>,
    /** The signed-in user. Undefined in demo mode, which has no payments. */
    private readonly owner: Promise<string | undefined>,
  ) {}

  /** Rejects if the payments can't be read. Don't treat that as if there were none. */
  async read<T extends PendingPayment>(record: PaymentRecord<T>): Promise<readonly T[]> {
    const owner = await this.owner
    const stored = await this.durableStore.read(record)
    if (stored.some(each => isOutdated(each, owner))) void this.change(record, own => own).catch(() => {})
    return findPaymentsOf(owner, stored)
  }

  /**
   * Changes the user's payments. Resolves to the new ones when they are on the disk. Rejects if they can't be stored,
   * or with the error that `update` throws. Simultaneous changes by two windows don't undo each other.
   */
  async change<T extends PendingPayment>(
    record: PaymentRecord<T>,
    update: (current: readonly T[]) => readonly T[],
  ): Promise<readonly T[]> {
    const owner = await this.owner
    if (owner === undefined) return update([])
    const all = await this.durableStore.change(record, stored => [
      ...stored.filter(each => each.owner !== owner && !isOutdated(each, owner)),
      ...update(findPaymentsOf(owner, stored)).map(payment => ({ owner, payment })),
    ])
    return findPaymentsOf(owner, all)
  }
}

const findPaymentsOf = <T>(owner: string | undefined, stored: readonly OwnedPayment<T>[]): readonly T[] =>
  stored.filter(each => each.owner === owner).map(({ payment }) => payment)

const isOutdated = (stored: OwnedPayment<PendingPayment>, user: string | undefined): boolean =>
  stored.owner !== user && Date.now() - stored.payment.at > keptForOthersMs

async function findOwner(get: DependencyGetter): Promise<string | undefined> {
  if (get(CloudProvider).isDemoMode) return undefined
  return findPaymentOwner(get(TokenStorageUseCase))
}
