import type { PlanFeatureModel } from '../../models/plans/basic_camera_plan_model'
import { getPlanFeaturePrice } from '../../models/plans/plan_card'
import { formatMoney } from '../../utils/money'
import { plansTexts as texts } from './plans_texts'

/** Returns the price of live view as text, such as "$5 a month for 60 minutes". */
export const formatLiveViewPrice = (feature: PlanFeatureModel, currency: string | undefined): string =>
  texts.liveViewPrice(formatMoney(getPlanFeaturePrice(feature), currency), Math.floor((feature.duration ?? 0) / 60))
