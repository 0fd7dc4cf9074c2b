import type { ApiCall } from '../../cloud/api_call'
import {
  getAdditionalVideoPackagePrice,
  getBasicCameraPlanById,
  getBasicCameraPlans,
  getBillingDate,
  getBundlePrice,
  getSubscriptionPrice,
  type PlanPriceQuery,
} from '../../cloud/api_calls/plan_offers'
import { getCameraPlanById, getCameraPlans } from '../../cloud/api_calls/plans'
import { CloudProvider } from '../../cloud/cloud_provider'
import { sendInBatches } from '../../cloud/send_in_batches'
import { Gatekeeper } from '../../diagnostics/feature_flags/gatekeeper'
import { provideWhileSignedIn } from '../../kernel/scope'
import type { CameraPlanModel } from '../../models/camera/camera_plan_model'
import type { BasicCameraPlanModel } from '../../models/plans/basic_camera_plan_model'
import type { SubscriptionPaymentSummaryModel } from '../../models/plans/payment_models'
import { parseBillingDate } from '../../utils/billing_dates'
import { omitVatFields } from './omit_vat_fields'
import { getSubscriptionErrorCode } from './plan_errors'

const noPlanErrors = ['unknownError', 'notSubscribed', 'deviceCategoryNotSupported']

/** Loads the available plans, the devices' current plans, and the price of a change. */
export class SubscriptionsUseCase {
  static readonly provided = provideWhileSignedIn(get => new SubscriptionsUseCase(get(CloudProvider), get(Gatekeeper)))

  constructor(
    private readonly cloud: Pick<CloudProvider, 'send'>,
    private readonly gatekeeper: Pick<Gatekeeper, 'isOn'>,
  ) {}

  /** The plans last returned by `getBasicCameraPlans`, to show while it loads them again. */
  cachedCatalog: readonly BasicCameraPlanModel[] | undefined

  async getBasicCameraPlans(): Promise<readonly BasicCameraPlanModel[]> {
    this.cachedCatalog = await this.#read(getBasicCameraPlans())
    return this.cachedCatalog
  }

  getBasicCameraPlanById(id: number): Promise<BasicCameraPlanModel> {
    return this.#read(getBasicCameraPlanById(id))
  }

  /** Undefined if the device has no plan. A paused plan counts as a plan. */
  async getCameraPlan(device: string, signal?: AbortSignal): Promise<CameraPlanModel | undefined> {
    try {
      return await this.#read(getCameraPlanById(device, true), signal)
    } catch (error) {
      if (noPlanErrors.includes(getSubscriptionErrorCode(error))) return undefined
      throw error
    }
  }

  /** Leaves out devices without a plan. */
  async getCameraPlans(devices: readonly string[], signal?: AbortSignal): Promise<readonly CameraPlanModel[]> {
    return (await sendInBatches(devices, ids => this.#read(getCameraPlans(ids, true), signal))).flat()
  }

  getSubscriptionPrice(query: PlanPriceQuery): Promise<SubscriptionPaymentSummaryModel> {
    return this.#read(getSubscriptionPrice(query))
  }

  getAdditionalVideoPackagePrice(device: string, cardId: string | undefined, packageCount: number) {
    return this.#read(getAdditionalVideoPackagePrice(device, cardId, packageCount))
  }

  getBundlePrice(devices: readonly string[], cardId: string | undefined, promoCodes?: readonly string[]) {
    return this.#read(getBundlePrice(devices, cardId, promoCodes))
  }

  /** The day on which the payment card is charged next. */
  async getNextPaymentDay(cardId: string | undefined): Promise<Temporal.PlainDate | undefined> {
    return parseBillingDate((await this.cloud.send(getBillingDate(cardId))).nextPaymentDate)
  }

  async #read<T>(apiCall: ApiCall<T>, signal?: AbortSignal): Promise<T> {
    const response = await this.cloud.send(apiCall, { signal })
    return this.gatekeeper.isOn('vat') ? response : omitVatFields(response)
  }
}
